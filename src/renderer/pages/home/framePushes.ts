/*
 * Listens to engine pushes for as long as the frame exists and passes each one to the store or
 * helper concerned: notifications, user changes, departments, rest state, settings and documents.
 * Meeting and drive requests have their own listeners, registered beside the main one. The only
 * value handed back is the reactive number of open applications, which is fed both by pushes and
 * by a request at start. Must be called during setup, because it uses the route and the stores.
 */
import { ref } from "vue";
import { useRoute } from "vue-router";
import type { MessageId } from "../../../bridge/ids.ts";
import { broadcast, request } from "../../../bridge/ipcBridge.ts";
import type { AnyPush } from "../../../bridge/native.ts";
import type { PageMessage } from "../../../bridge/pageMessage.ts";
import { FeatureSwitchKey } from "../../../common/codes/organisation.ts";
import { corpConfig } from "../../lib/corpConfig.ts";
import { openDocument } from "../../lib/links/clicks.ts";
import { usePushes, useWindowMessage } from "../../lib/listening.ts";
import { invite } from "../../lib/permission/authorisation.ts";
import { useContact } from "../../store/modules/Contact.ts";
import { useNotification } from "../../store/modules/Notification.ts";
import { useUser } from "../../store/modules/User.ts";
import { usePushedDepartments } from "./pushedDepartments.ts";
import { hearDriveRequest } from "./requests/driveRequests.ts";
import { endChoices, hearMeetingRequest } from "./requests/meetingRequests.ts";
import { pathOf } from "./tabs.ts";
import { createUserChanges } from "./userChanges.ts";

/** The server needs a moment before all its answers match the new mode. */
const SETTLED_AFTER_MS = 1000;

/** Handles pushes that belong to no single page. Changes of conversations are handled by the store of each window. */
export function useFramePushes() {
  const user = useUser();
  const notification = useNotification();
  const route = useRoute();
  const applicationCount = ref(0);
  // The directory shows people whose records were never loaded, so all changes count there.
  const userChanges = createUserChanges(() => route.path === pathOf("contact"));
  const departments = usePushedDepartments();
  let lastNotified: MessageId | undefined;

  // Events without a case here are ignored, since each listener receives the whole stream and
  // picks out its own names.
  function hear({ eventName, eventData }: AnyPush): void {
    switch (eventName) {
      case "message/receiveEnd":
        notifyOnce(eventData.messages);
        break;
      case "message/didRevoked":
        notification.messagesRecalled(eventData.messages);
        break;
      case "conversation/update":
        notification.conversationsChanged(eventData.conversations);
        break;
      case "profile/usersUpdateEnd":
        userChanges.take(eventData.users);
        break;
      case "profile/applyUserChange":
        // The push carries the new total, not a difference, so it replaces the old value.
        applicationCount.value = eventData.unreadCount;
        break;
      case "profile/authSaasServiceSuccessNoti":
        countApplications();
        break;
      case "profile/loginToUseSaasServiceNoti":
        invite(eventData);
        break;
      case "profile/queryedLocalUserInfo":
        departments.take(eventData.departmentInfos);
        break;
      case "config/watermarkUpdate":
        refreshWaterMark();
        break;
      case "cabora/caboraOpenUrl":
        openDocument(eventData.data.url);
        break;
      case "profile/restStateChange":
        user.setResting(eventData.isResting);
        break;
      case "config/nameClassPriorityChanged":
        updateNameRules();
        break;
      case "message/readRecieptModeChanged":
        // The pushed value is applied at once so that the interface reacts without delay. The call
        // without arguments in the timer then reads the remaining settings, which could still be
        // outdated if fetched now.
        corpConfig.updateCorpConfig(FeatureSwitchKey.isReadReceiptMode, eventData.kReadReceiptMode);
        setTimeout(() => corpConfig.updateCorpConfig(), SETTLED_AFTER_MS);
        break;
    }
  }

  /** The same push may come twice. */
  function notifyOnce(messages: PageMessage[]): void {
    // Only the first message identifies a push. After a push starting with message 5, another one
    // starting with 5 shows nothing, whatever follows in it.
    const [first] = messages;
    if (first && first.messageId !== lastNotified) notification.showMsgNotification({ messages });
    // An empty push keeps the remembered id, so a repetition arriving after it is still
    // recognised.
    lastNotified = first?.messageId ?? lastNotified;
  }

  // A failed request counts as 0 applications, so the badge then shows unread messages alone.
  async function countApplications(): Promise<void> {
    const { code, data } = await request("profile/getUnReadExternalApplyCount");
    applicationCount.value = code === 0 ? data.result : 0;
  }

  // Unlike the count of applications, a failed answer leaves the stored state untouched.
  async function readRestState(): Promise<void> {
    const { code, data } = await request("profile/isResting");
    if (code === 0) user.setResting(data.isResting);
  }

  usePushes(hear);
  usePushes(hearMeetingRequest);
  // The message tells whether the closed window belonged to a meeting. After an ordinary call,
  // open choices are left alone.
  useWindowMessage("voipWindowClosed", (wasMeeting) => wasMeeting && endChoices());
  usePushes(hearDriveRequest);
  // The first values are requested after the listeners are in place, so a change pushed in the
  // meantime is not missed.
  countApplications();
  readRestState();
  return { applicationCount };
}

/**
 * The stored watermark is cleared before the broadcast, so a listener that reacts by reading it
 * does not find the old one.
 */
function refreshWaterMark(): void {
  useUser().clearWatermarkInfo();
  broadcast({ eventName: "customevent/watermarkUpdate", eventData: {}, pushSeq: Date.now() });
}

async function updateNameRules(): Promise<void> {
  // Awaited so that the name rules are fetched only once the new priority is in the configuration.
  await corpConfig.updateCorpConfig(FeatureSwitchKey.isNickNameHasPriority);
  await useContact().getNameRules();
}
