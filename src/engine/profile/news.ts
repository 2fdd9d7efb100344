/*
 * Detects changed settings by comparing snapshots. It pairs a push with the values that decide
 * whether it is due, turns those values into JSON and compares that with the text kept in the
 * session under the pair's position in the list. Calls in one session therefore depend on each
 * other: a change is reported once, to whichever call comes first.
 */
import type { Context } from "../context.ts";
import { switchValue } from "../data/switches.ts";
import type { Push } from "../events.ts";
import { netStatusOf } from "../setting/network.ts";
import { offeredUpdate } from "../setting/organisation.ts";
import { recall } from "./facts.ts";
import { type Policies, policy } from "./policies.ts";
import { keepHelpAddress, onlyMethod } from "./server.ts";

/**
 * A change in one of these is enough for the single watermark push, which carries no values
 * itself.
 */
const WATERMARKS: (keyof Policies)[] = [
  "isOpenContactWatermark",
  "IsOpenRoomWaterMark",
  "isOpenImageWatermark",
  "isOpenCalendarWatermark",
  "customWaterMarkingWording",
  "waterMarkDisplayFields",
  "waterMarkDisplayField_ids",
];

/** Pushes for settings of the organisation that have changed since the last call. The first call returns none. */
export function configurationNews(context: Context): Push[] {
  const { installation, organisation, session } = context;
  keepHelpAddress(context);
  const netStatus = netStatusOf(context);
  const update = offeredUpdate(context);
  const loginType = policy(organisation, "loginType");
  const lastLoginType = onlyMethod(recall(installation, "lastSignIn")?.method);
  const kReadReceiptMode = switchValue(organisation, "isReadReceiptMode") === true;
  // State may differ from what is sent: helpUrl triggers a push without being in it, while
  // lastLoginType is sent but triggers none. An update counts as false until hasNewVersion is set,
  // so its other fields cause no push before that.
  const subjects: [push: Push, state: unknown[]][] = [
    [{ eventName: "message/readRecieptModeChanged", eventData: { kReadReceiptMode } }, [kReadReceiptMode]],
    [
      { eventName: "config/watermarkUpdate", eventData: {} },
      [...WATERMARKS.map((name) => policy(organisation, name)), switchValue(organisation, "watermarkScenes")],
    ],
    [
      { eventName: "config/nameClassPriorityChanged", eventData: {} },
      [switchValue(organisation, "isNickNameHasPriority")],
    ],
    [
      { eventName: "profile/adminServerConfigRefresh", eventData: { loginType, lastLoginType } },
      [loginType, policy(organisation, "helpUrl")],
    ],
    [
      { eventName: "config/restrictedMessageType", eventData: policy(organisation, "restrictions") },
      [policy(organisation, "restrictions")],
    ],
    [{ eventName: "config/netStatus", eventData: { netStatus } }, [netStatus]],
    [
      { eventName: update.pushType ? "setting/clientUpgrade" : "setting/hasNewVersion", eventData: update },
      [update.hasNewVersion && update],
    ],
  ];
  return subjects.flatMap(([push, state], subject) => {
    const seen = session.seenConfiguration.get(subject);
    const now = JSON.stringify(state);
    // Stored even when nothing is pushed, since the first call must leave a snapshot for the next
    // one to compare with.
    session.seenConfiguration.set(subject, now);
    return seen === undefined || seen === now ? [] : [push];
  });
}
