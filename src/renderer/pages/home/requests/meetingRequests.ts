/*
 * Turns pushes from the meeting program into windows and sends back what was chosen there.
 * hearMeetingRequest starts a handler per event name; the choosing ones open a window through
 * choose, wait for its result and reply under the name of the request. r_data goes back unchanged
 * with each reply. Windows opened through chooseIn are also kept in the shared set choices, so
 * that endChoices can close them. The profile card and the tips send no reply.
 */
import type { CaptureSource } from "../../../../bridge/captureSources.ts";
import type { ConversationRecord } from "../../../../bridge/conversation.ts";
import type { Bounds, Point, Size } from "../../../../bridge/geometry.ts";
import type { UserId } from "../../../../bridge/ids.ts";
import { request } from "../../../../bridge/ipcBridge.ts";
import type { AnyPush } from "../../../../bridge/native.ts";
import { ipcInvoke } from "../../../../bridge/pageHelpers.ts";
import type { UserRecord } from "../../../../bridge/people.ts";
import type { ContactRequest, Pushes, ScreenRect } from "../../../../bridge/pushes.ts";
import type { Choice, MemberPickerResult, StaticPickerResult } from "../../../../bridge/selectors.ts";
import { FeatureSwitchKey } from "../../../../common/codes/organisation.ts";
import { UserQuerySource } from "../../../../common/codes/user.ts";
import { inTime } from "../../../../common/inTime.ts";
import { profileShowMode, WindowType } from "../../../../common/windowConfig.ts";
import { defaultAvatar, fileCache } from "../../../lib/fileCache.ts";
import { getSwitch } from "../../../lib/switches.ts";
import { t } from "../../../lib/translator.ts";
import { windowManager } from "../../../lib/windowManager.ts";
import { useUser } from "../../../store/modules/User.ts";
import { windowProfileManager } from "../../../store/windowProfileManager.ts";
import { CHOICE_WINDOW, choiceWindowAt, choose, conversationIds, idsIn } from "./choosing.ts";

/**
 * In scaled units, not in the program's pixels; centreOnDeviceRect multiplies it by the scale
 * factor before comparing it with a rectangle.
 */
const SCREEN_CHOICE: Size = { width: 396, height: 320 };
/** The distance of a tip from the upper edge of the window that it belongs to. */
const TIP_BELOW = 300;

/** Handles requests of the meeting program to the person. */
export function hearMeetingRequest({ eventName, eventData }: AnyPush): void {
  // The handlers are started and not awaited, so several requests can be open at once. Events with
  // other names are ignored.
  switch (eventName) {
    case "meeting/kelvo_viewProfile":
      return void showCard(eventData);
    case "meeting/kelvo_showSelectWindow":
      return void chooseScreen(eventData);
    case "meeting/kelvo_selectContacts":
      return void chooseContacts(eventData);
    case "meeting/kelvo_selectConversations":
      return void chooseChats(eventData);
    case "meeting/kelvo_showMeetingSummary":
      return void showTip(eventData, t("暂不支持"));
  }
}

/** The windows in which something is being chosen for the meeting. */
const choices = new Set<{ window: WindowType }>();

/** Closes them when the person has left the meeting: nothing would come of what they choose. */
export function endChoices(): void {
  // Closing goes by window type. The entries are not removed here; chooseIn removes each one when
  // its choice settles.
  if (choices.size > 0) windowManager.closeWinWithType([...choices].map(({ window }) => window));
}

async function chooseIn<Choice>(window: WindowType, open: Parameters<typeof choose>[0]): Promise<Choice | undefined> {
  // A new object for each choice, because the set compares by identity. Two choices in the same
  // type of window are two entries, and the end of one does not remove the other.
  const choice = { window };
  choices.add(choice);
  const chosen = await choose<Choice>(open);
  choices.delete(choice);
  return chosen;
}

/**
 * Asked anew for each placement, so a scale that changed between two requests is taken into
 * account.
 */
const scale = async () => (await ipcInvoke("get_which_screen")).scaleFactor;

/**
 * Converts the program's pixels into the position of a centred window. Without a place it is in the middle of the
 * screen.
 */
export async function centreOnDeviceRect(rect: ScreenRect | undefined, size: Size): Promise<Partial<Point>> {
  if (!rect) return {};
  const factor = await scale();
  // The rectangle is in pixels and the length in scaled units, so the length is scaled up first
  // and the result scaled down. From 1000 to 1800 with length 396 and factor 2: (1000 + (800 -
  // 792) / 2) / 2 = 502. A window larger than the rectangle sticks out equally on both sides,
  // apart from rounding.
  const centred = (from: number, to: number, length: number) =>
    Math.ceil((from + (to - from - length * factor) / 2) / factor);
  return { x: centred(rect.left, rect.right, size.width), y: centred(rect.top, rect.bottom, size.height) };
}

/**
 * Scales the whole rectangle down and moves it by TIP_BELOW, which is added after the division and
 * so does not depend on the display. With factor 2, top 400 becomes 200 + 300 = 500, while the
 * height stays that of the rectangle.
 */
export async function tipBounds({ left, top, right, bottom }: ScreenRect): Promise<Bounds> {
  const factor = await scale();
  const inWindows = (pixels: number) => Math.floor(Math.floor(pixels) / factor);
  return {
    x: inWindows(left),
    y: inWindows(top) + TIP_BELOW,
    width: inWindows(right - left),
    height: inWindows(bottom - top),
  };
}

async function showTip({ device_rc, text_toast }: { device_rc?: ScreenRect; text_toast: string }, otherwise: string) {
  // Without a rectangle there is nothing to place the tip over, so none is shown.
  if (!device_rc) return;
  // The program's own text takes precedence; the default is used when text_toast is empty.
  await windowManager.showTipsWin({ tips: text_toast || otherwise, bounds: await tipBounds(device_rc) });
}

async function showCard({ vid, show_pt }: Pushes["meeting/kelvo_viewProfile"]): Promise<void> {
  if (!vid) return;
  const userInfo = await useUser().getUser({
    userId: String(vid) as UserId,
    isQueryUserInfo: false,
    source: UserQuerySource.kMEETING,
  });
  if (!userInfo) return;
  // The card is placed by the coordinates of a pointer event, so the point is passed in that form.
  // A missing coordinate counts as 0.
  const event = { screenX: Math.ceil(show_pt?.positionX ?? 0), screenY: Math.ceil(show_pt?.positionY ?? 0) };
  await windowProfileManager.sendShowProfileEvent(userInfo, {
    isSelfForceSend: true,
    event,
    showMode: profileShowMode.personal,
  });
}

const NO_RECT = { left: 0, top: 0, right: 0, bottom: 0 };

async function chooseScreen({ options, r_data }: Pushes["meeting/kelvo_showSelectWindow"]): Promise<void> {
  // The place is worked out inside the callback, so that a failure to read the display ends as no
  // choice and the program still gets its reply. This calls choose directly, so the window is not
  // entered in choices.
  const source = await choose<CaptureSource>(async (cbChannel) => {
    const place = await centreOnDeviceRect(options?.device_rc, SCREEN_CHOICE);
    await windowManager.showScreenSelect({ ...place, cbChannel });
  });
  await request("meeting/kelvo_showSelectWindow", { device_rc: NO_RECT, ...sourceFields(source), r_data });
}

/**
 * Builds the part of the reply that depends on the choice. Screen 1 gives device_id "1" and an
 * empty window_id; a window with id "window:123:0" gives window_id "123", the part between the
 * colons, and an empty device_id.
 */
export function sourceFields(source: CaptureSource | undefined) {
  if (!source) return { b_cancle: true };
  const isScreen = source.type === "screen";
  return {
    b_cancle: false,
    is_desktop: isScreen,
    device_id: isScreen ? String(source.index ?? 0) : "",
    window_id: isScreen ? "" : (source.id.split(":")[1] ?? ""),
  };
}

async function chooseContacts({ options, r_data }: Pushes["meeting/kelvo_selectContacts"]): Promise<void> {
  if (!options) return;
  const place = options.show_pt ? choiceWindowAt(options.show_pt) : {};
  // One event serves two purposes: candidates in additional_user_ids mean that a host is to be
  // chosen, otherwise people are invited.
  const isTransfer = (options.additional_user_ids ?? []).length > 0;
  const choice = await (isTransfer ? chooseHost(options, place) : choosePeople(options, place));
  const { users, departments } = idsIn(choice);
  await request("meeting/kelvo_selectContacts", {
    selected_user_ids: users,
    selected_department_ids: departments,
    OnSelectWndClose: choice === undefined,
    r_data,
  });
}

/**
 * An empty list is answered without asking the engine. If inTime yields nothing, this throws, and
 * the callers decide what that means: chooseHost gives up, choosePeople goes on.
 */
async function peopleOf(userIds: UserId[] = []): Promise<UserRecord[]> {
  if (userIds.length === 0) return [];
  const people = await inTime(useUser().getUsers({ userIds, needRefreshSelf: false, arraytype: true }));
  if (!people) throw new Error("the engine does not say who they are");
  return people;
}

function chooseHost({ additional_user_ids }: ContactRequest, place: Partial<Point>) {
  return chooseIn<StaticPickerResult>(WindowType.contactSelector, async (cbChannel) => {
    // Not caught on purpose of the reply: a rejection here keeps the picker closed and makes
    // choose end without a choice.
    const pickerChoices = await configStaticPickerMemberList(await peopleOf(additional_user_ids));
    await windowManager.showContactSelector({
      ...place,
      cbChannel,
      title: t("转让主持人"),
      pickerType: "staticPicker",
      pickerChoices,
      memberPickerOption: {
        pickScene: "pickMeetingHost",
        pickSingle: true,
        isShowCheckAllBtn: false,
        containerTitle: t("转让主持人"),
        isShowContainerTitle: true,
      },
    });
  });
}

function choosePeople(asked: ContactRequest, place: Partial<Point>) {
  const { immutable_selected_user_ids, allow_multiple_selection } = asked;
  return chooseIn<MemberPickerResult>(WindowType.contactSelector, async (cbChannel) => {
    // Those already present are only checked in advance, so a failed lookup leaves them out
    // instead of preventing the invitation.
    const present = await peopleOf(immutable_selected_user_ids).catch((): UserRecord[] => []);
    const isClosedOutside = Boolean(await getSwitch(FeatureSwitchKey.saasServiceLoginOpt));
    await windowManager.showContactSelector({
      ...place,
      cbChannel,
      title: t("选择联系人"),
      memberPickerOption: {
        pickerType: "meetingInviteType",
        isDefaultEditable: false,
        notforconversation: true,
        mode: allow_multiple_selection ? "multi" : "single",
        excludeExternalContact: isClosedOutside,
        defaultCheckedUsers: present.map((userInfo) => ({ userInfo, userId: userInfo.userId })),
      },
    });
  });
}

/** The signed-in person is picked and cannot be removed. */
export async function configStaticPickerMemberList(users: readonly UserRecord[]): Promise<Choice[]> {
  const me = useUser().currUserInfo.userId;
  // Records without an id could not be reported back. They would also equal me if nobody were
  // signed in, as both would be undefined.
  const known = users.filter(({ userId }) => userId);
  return Promise.all(
    known.map(async (user) => {
      const { userId, name, avatarUrl = "" } = user;
      // Caught for each person, because one rejection would make Promise.all lose the whole list.
      // A failed or empty lookup gives the default picture.
      const localAvatar = (await fileCache.getAvatarFromCache(avatarUrl).catch(() => "")) || defaultAvatar;
      const isMe = userId === me;
      return { userInfo: { ...user, localAvatar }, label: name, id: userId, userId, disabled: isMe, isChecked: isMe };
    }),
  );
}

async function chooseChats(asked: Pushes["meeting/kelvo_selectConversations"]): Promise<void> {
  // With this switch on, the person sees a tip and the handler stops without a reply. The same
  // switch leaves external contacts out in choosePeople.
  if (await getSwitch(FeatureSwitchKey.saasServiceLoginOpt)) return showTip(asked, t("暂不支持分享"));
  const chats = await chooseIn<ConversationRecord[]>(WindowType.chatSelector, async (cbChannel) => {
    const place = await centreOnDeviceRect(asked.device_rc, CHOICE_WINDOW);
    await windowManager.showChatSelector({ ...place, cbChannel, option: { pickerType: "meetingInviteType" } });
  });
  const answer = { user_ids: [], conv_ids: conversationIds(chats), r_data: asked.r_data };
  await request("meeting/kelvo_selectConversations", answer);
}
