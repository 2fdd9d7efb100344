import type { MediaCommands } from "../../bridge/media.ts";
import { FAILED, Refusal } from "../answers.ts";
import type { Handlers } from "../context.ts";

/** No room is open, so nobody has been ordered anything. */
const refuse = () => {
  throw new Refusal(FAILED);
};

export const media: Handlers<MediaCommands> = {
  "media/done": refuse,
  "media/signal": refuse,
  "media/report": refuse,
  "media/operations": refuse,
};
