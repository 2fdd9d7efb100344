import { type InjectionKey, inject, provide } from "vue";

/** Where a page shows the dialogs of meetings, whatever is in it can open them. In histories nobody does. */
const KEY: InjectionKey<(meetingId: string) => void> = Symbol("meeting");

export const offerMeetingDetails = (show: (meetingId: string) => void): void => provide(KEY, show);
export const useMeetingDetails = (): ((meetingId: string) => void) => inject(KEY, () => {});
