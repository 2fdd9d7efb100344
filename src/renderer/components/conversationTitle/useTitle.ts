import { computed } from "vue";
import type { ConversationInRow } from "../../../bridge/conversation.ts";
import type { UserId } from "../../../bridge/ids.ts";
import { UserType } from "../../../common/codes/user.ts";
import {
  conversationIsSingle,
  getConvName,
  getUserIdFromSingleConv,
} from "../../lib/conversation/conversationNames.ts";
import { isDismissGroupConversation, isExternalConv, isMvNotiConv } from "../../lib/conversation/rules.ts";
import { nameInConversation } from "../../lib/conversation/userNames.ts";
import { t } from "../../lib/translator.ts";
import { useWorkbench } from "../../store/modules/Workbench.ts";
import { unitMixin } from "../../store/unitMixin.ts";
import { currentViewer } from "../../store/viewer.ts";
import { usePeople } from "../avatar/people.ts";

/** What a conversation is called. It follows the names of its people. */
export function useTitle(conversation: () => ConversationInRow | undefined) {
  const workbench = useWorkbench();
  const viewer = computed(currentViewer);

  /** The other person of a single chat. */
  const peer = computed(() =>
    conversationIsSingle(conversation()) && !isMvNotiConv(conversation())
      ? getUserIdFromSingleConv(conversation(), viewer.value.user.userId)
      : "",
  );
  /** Groups without a name of their own are called by their people. */
  const people = computed(() => {
    const { isDefaultName = false, titleIdList = [] } = conversation() ?? {};
    return isDefaultName && !isDismissGroupConversation(conversation()) ? titleIdList : [];
  });
  const personOf = usePeople(() => (peer.value ? [peer.value] : people.value));
  const nameOf = (id: UserId, plain = false) => nameInConversation(personOf(id), viewer.value, conversation(), plain);

  const name = computed(() => {
    if (peer.value) return nameOf(peer.value) || (conversation()?.name ?? "");
    if (people.value.length > 0)
      return people.value
        .map((id) => nameOf(id, true))
        .filter(Boolean)
        .join(t("、"));
    return getConvName(conversation(), workbench.getAppById);
  });
  const unit = computed(() => unitMixin.unitName({ unitName: (peer.value && personOf(peer.value)?.unitName) || "" }));
  /** Where the other person works. */
  const company = computed(() => {
    if (!peer.value || !isExternalConv(conversation())) return "";
    const { externalCompanyName, corpany } = personOf(peer.value) ?? {};
    return conversation()?.convcorpname || externalCompanyName || corpany?.corpShortName || "";
  });

  /** Whose chat it is. Applications have one too. */
  const person = computed(() => {
    const found = peer.value ? personOf(peer.value) : undefined;
    return found && (found.userType ?? UserType.kNormal) < UserType.kApp ? found : undefined;
  });

  return { person, name, unit, title: computed(() => name.value + unit.value), company };
}
