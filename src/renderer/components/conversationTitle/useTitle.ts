import { computed } from "vue";
import type { ConversationInRow } from "../../../bridge/conversation.ts";
import type { UserId } from "../../../bridge/ids.ts";
import { UserType } from "../../../common/codes/user.ts";
import {
  conversationIsSingle,
  getConvName,
  getUserIdFromSingleConv,
} from "../../lib/conversation/conversationNames.ts";
import { isExternalConv, isMvNotiConv } from "../../lib/conversation/rules.ts";
import { nameInConversation } from "../../lib/conversation/userNames.ts";
import { t } from "../../lib/translator.ts";
import { useWorkbench } from "../../store/modules/Workbench.ts";
import { unitMixin } from "../../store/unitMixin.ts";
import { currentViewer } from "../../store/viewer.ts";
import { usePeople } from "../avatar/people.ts";

/** The name of a conversation, which follows changes of its members' names. */
export function useTitle(conversation: () => ConversationInRow | undefined) {
  const workbench = useWorkbench();
  const viewer = computed(currentViewer);

  /** The other person of a single chat. */
  const peer = computed(() =>
    conversationIsSingle(conversation()) && !isMvNotiConv(conversation())
      ? getUserIdFromSingleConv(conversation(), viewer.value.user.userId)
      : "",
  );
  /** Only for groups without a name, which are called by their members. */
  const people = computed(() => {
    const { isDefaultName = false, titleIdList = [] } = conversation() ?? {};
    return isDefaultName ? titleIdList : [];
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
  /** The company of the other person. */
  const company = computed(() => {
    if (!peer.value || !isExternalConv(conversation())) return "";
    const { externalCompanyName, corpany } = personOf(peer.value) ?? {};
    return conversation()?.convcorpname || externalCompanyName || corpany?.corpShortName || "";
  });

  /** The other person of a single chat. Applications have one too. */
  const person = computed(() => {
    const found = peer.value ? personOf(peer.value) : undefined;
    return found && (found.userType ?? UserType.kNormal) < UserType.kApp ? found : undefined;
  });

  return { person, name, unit, title: computed(() => name.value + unit.value), company };
}
