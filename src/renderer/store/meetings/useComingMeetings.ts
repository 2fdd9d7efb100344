import { ref, shallowRef } from "vue";
import { toast } from "../../lib/appHelper.ts";
import { usePushes, useShownAgain } from "../../lib/listening.ts";
import { requestInTime } from "../../lib/requestInTime.ts";
import { t } from "../../lib/translator.ts";
import type { UsersById } from "../../lib/userPool.ts";
import { type MergedMeeting, mergeMembers, usersOf } from "./meetingUtils.ts";

const PAGE = 50;
/** Enough to fill a page. */
const WANTED = 20;
const MOST_FURTHER_PAGES = 5;

/** The running and coming meetings, the next one first. The list follows every change. */
export function useComingMeetings() {
  const meetings = shallowRef<MergedMeeting[]>([]);
  const hasHistory = ref(false);
  const state = ref<"reading" | "failed" | "read">("reading");
  let offset = 0;
  let hasMore = true;
  /** Counted up when the list is read anew: answers to older requests are dropped. */
  let reading = 0;
  let isRunning = false;
  let isDue = false;
  /** Kept, so that no name changes for a moment while the list is read again. */
  let people: UsersById = {};

  async function readPage(): Promise<MergedMeeting[] | undefined> {
    const { code, data } = await requestInTime("meeting/list", { offset, limit: PAGE, fetch_type: 2 });
    if (code !== 0) return undefined;
    hasMore = data.has_more;
    offset += PAGE;
    return data.meetings.toReversed().map((meeting) => mergeMembers(meeting, people) as MergedMeeting);
  }

  /** Adds the records of the people. Until then the engine's names are shown. */
  async function addPeople(): Promise<void> {
    const own = reading;
    const users = await usersOf(meetings.value);
    if (own !== reading) return;
    people = { ...people, ...users };
    meetings.value = meetings.value.map((meeting) => mergeMembers(meeting, people) as MergedMeeting);
  }

  /** Reads pages until there are so many meetings to show. */
  async function read(from: MergedMeeting[], wanted: number): Promise<void> {
    const own = reading;
    let found = from;
    for (let page = 0; page <= MOST_FURTHER_PAGES && hasMore; page++) {
      const more = await readPage();
      if (own !== reading) return;
      if (!more) {
        state.value = "failed";
        return toast(t("获取会议列表失败"));
      }
      // Meetings that begin or end in between move others to another page, so some come twice.
      const known = new Set(found.map(({ meetingId }) => meetingId));
      found = [...found, ...more.filter(({ meetingId }) => !known.has(meetingId))];
      if (found.length >= wanted) break;
    }
    meetings.value = found;
    state.value = "read";
    await addPeople();
  }

  /** Reads the list again. A change during the reading is read once more afterwards. */
  async function refresh(): Promise<void> {
    isDue = true;
    if (isRunning) return;
    isRunning = true;
    while (isDue) {
      isDue = false;
      reading += 1;
      offset = 0;
      hasMore = true;
      await read([], Math.max(WANTED, meetings.value.length)); // somebody may have scrolled far down
      if (!hasHistory.value) {
        const { code, data } = await requestInTime("meeting/list", { offset: 0, limit: 1 });
        hasHistory.value = code === 0 && data.meetings.length > 0;
      }
    }
    isRunning = false;
  }

  async function loadMore(): Promise<void> {
    if (isRunning || !hasMore) return;
    isRunning = true;
    await read(meetings.value, meetings.value.length + WANTED);
    isRunning = false;
    if (isDue) await refresh();
  }

  usePushes(({ eventName }) => {
    if (eventName === "meeting/update") refresh();
  });
  useShownAgain(() => refresh());

  return { meetings, hasHistory, state, refresh, loadMore };
}
