/*
 * Supplies the texts and the icon with which a person is asked to authorise a cloud service. The
 * lookup goes by the authorisation type, and the texts are translated anew on each call, while the
 * icons are shared constants.
 */
import type { AuthType } from "../../../common/codes/authorisation.ts";
import { t } from "../../lib/translator.ts";

interface Service {
  offer: string;
  /**
   * Says that an earlier authorisation has run out and has to be given again.
   */
  expired: string;
  /** An outline on a grid of 24 units. */
  icon: string;
}

const PHONE =
  "M6 3.5h2.6l1.6 4-2 1.6a12 12 0 0 0 6.7 6.7l1.6-2 4 1.6V18a2.5 2.5 0 0 1-2.7 2.5A15.5 15.5 0 0 1 3.5 6.2 2.5 2.5 0 0 1 6 3.5Z";
/**
 * The last part stays open, so this is for a stroke: a fill would close it with a straight edge.
 */
const CAMERA =
  "M4.5 6h9A1.5 1.5 0 0 1 15 7.5v9a1.5 1.5 0 0 1-1.5 1.5h-9A1.5 1.5 0 0 1 3 16.5v-9A1.5 1.5 0 0 1 4.5 6ZM15 10.5l6-3v9l-6-3";
const PEOPLE =
  "M9 11a3.5 3.5 0 1 0 0-7 3.5 3.5 0 0 0 0 7ZM2.5 20a6.5 6.5 0 0 1 13 0M16 4.3a3.5 3.5 0 0 1 0 6.4M18 14.3a6.5 6.5 0 0 1 3.5 5.7";
const SCREEN = "M4 4.5h16a1 1 0 0 1 1 1v10a1 1 0 0 1-1 1H4a1 1 0 0 1-1-1v-10a1 1 0 0 1 1-1ZM12 16.5v3.5M8 20h8";
const WAVES =
  "M12 13.5a1.5 1.5 0 1 0 0-3 1.5 1.5 0 0 0 0 3ZM8 16a5.7 5.7 0 0 1 0-8M16 8a5.7 5.7 0 0 1 0 8M5 19a9.9 9.9 0 0 1 0-14M19 5a9.9 9.9 0 0 1 0 14";
const CLOUD = "M7 19a4.5 4.5 0 0 1-.6-8.96A6 6 0 0 1 18 9.5 4.8 4.8 0 0 1 17.2 19Z";

/** Name and icon of each cloud service, for asking the person to authorise it. */
export function serviceOf(type: AuthType): Service {
  // There is no default. With strict null checks the compiler reports an `AuthType` that has no
  // case here.
  switch (type) {
    case "voip":
      return { offer: t("授权以使用音视频通话"), expired: t("语音授权已经过期，请重新授权"), icon: PHONE };
    case "remote":
    case "remoteAssist":
      return { offer: t("授权以使用远程协助"), expired: t("远程协助授权已经过期，请重新授权"), icon: SCREEN };
    case "meeting":
      return { offer: t("授权以使用会议"), expired: t("会议授权已经过期，请重新授权"), icon: CAMERA };
    case "external":
      return { offer: t("授权以使用外部沟通"), expired: t("外部沟通授权已经过期，请重新授权"), icon: PEOPLE };
    case "live":
      return { offer: t("授权以使用直播"), expired: t("直播授权已经过期，请重新授权"), icon: WAVES };
    case "cloud":
      return { offer: t("授权以使用云服务"), expired: t("云服务授权已经过期，请重新授权"), icon: CLOUD };
  }
}
