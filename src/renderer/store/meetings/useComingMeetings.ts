import { ref, shallowRef } from "vue";
import { toast } from "../../lib/appHelper.ts";
import { usePushes, useReturn } from "../../lib/listening.ts";
import { requestInTime } from "../../lib/requestInTime.ts";
import { t } from "../../lib/translator.ts";
import { type MergedMeeting, mergeMembers, usersOf } from "./meetingUtils.ts";

const PAGE = 50;
/** Enough to fill a page. */
const WANTED = 20;
const MOST_FURTHER_PAGES = 5;

/** The meetings to come and those that run, the next first. They follow every change. */
export function useComingMeetings() {
  const meetings = shallowRef<MergedMeeting[]>([]);
  const hasHistory = ref(false);
  const state = ref<"reading" | "failed" | "read">("reading");
  let offset = 0;
  let hasMore = true;
  /** Counted up when everything is read anew: what was asked for before is not mixed with it. */
  let reading = 0;
  let isRunning = false;
  let isDue = false;

  async function readPage(): Promise<MergedMeeting[] | undefined> {
    const { code, data } = await requestInTime("meeting/list", { offset, limit: PAGE, fetch_type: 2 });
    if (code !== 0) return undefined;
    hasMore = data.has_more;
    offset += PAGE;
    return data.meetings.toReversed().map((meeting) => mergeMembers(meeting, {}) as MergedMeeting);
  }

  /** The engine's names are there at once. What else is known of people follows. */
  async function addPeople(): Promise<void> {
    const own = reading;
    const users = await usersOf(meetings.value);
    if (own !== reading) return;
    meetings.value = meetings.value.map((meeting) => mergeMembers(meeting, users) as MergedMeeting);
  }

  /** More pages, until there is enough to see. */
  async function read(from: MergedMeeting[]): Promise<void> {
    const own = reading;
    let found = from;
    for (let page = 0; page <= MOST_FURTHER_PAGES && hasMore; page++) {
      const more = await readPage();
      if (own !== reading) return;
      if (!more) {
        state.value = "failed";
        return toast(t("获取会议列表失败"));
      }
      // Meetings that begin or end meanwhile move the others to another page.
      const known = new Set(found.map(({ meetingId }) => meetingId));
      found = [...found, ...more.filter(({ meetingId }) => !known.has(meetingId))];
      if (found.length >= from.length + WANTED) break;
    }
    meetings.value = found;
    state.value = "read";
    await addPeople();
  }

  /** What changes while it runs is read once more afterwards. */
  async function refresh(): Promise<void> {
    isDue = true;
    if (isRunning) return;
    isRunning = true;
    while (isDue) {
      isDue = false;
      reading += 1;
      offset = 0;
      hasMore = true;
      await read([]);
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
    await read(meetings.value);
    isRunning = false;
    if (isDue) await refresh();
  }

  usePushes(({ eventName }) => {
    if (eventName === "meeting/update") refresh();
  });
  useReturn(() => refresh());

  return { meetings, hasHistory, state, refresh, loadMore };
}
