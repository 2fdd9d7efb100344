/** The page for media.test.ts: both sides of a room in one page, with the devices of a real client. */

import type { UserId } from "../src/bridge/ids.ts";
import type { MediaOrder } from "../src/bridge/media.ts";
import type { LostDevice } from "../src/renderer/lib/callMedia/lostDevice.ts";
import type { Input } from "../src/renderer/lib/callMedia/memberConnection.ts";
import { type MediaReport, RoomMedia } from "../src/renderer/lib/callMedia/roomMedia.ts";

interface Side {
  media: RoomMedia;
  /** The last picture of each person. One's own is "me". */
  seen: Record<string, { count: number; width: number; height: number; bytes: number; pixels: string }>;
  reports: MediaReport[];
  inputs: Input[];
  losses: LostDevice[];
}

function side(other: () => Side): Side {
  const made: Side = {
    seen: {},
    reports: [],
    inputs: [],
    losses: [],
    media: new RoomMedia({
      showsOwn: true,
      show({ width, height, imageData }, userId = "me" as UserId) {
        const count = (made.seen[userId]?.count ?? 0) + 1;
        const middle = (width * (height >> 1) + (width >> 1)) * 4;
        const pixels = imageData.slice(middle, middle + 4).join();
        made.seen[userId] = { count, width, height, bytes: imageData.length, pixels };
      },
      signal: (connectionId, signal) => void other().media.carryOut({ do: "signal", connectionId, signal }),
      report: (report) => made.reports.push(report),
      input: (_, input) => made.inputs.push(input),
      lost: (loss) => made.losses.push(loss),
    }),
  };
  return made;
}

const anna: Side = side(() => ben);
const ben: Side = side(() => anna);

const sides = { anna, ben };
declare global {
  var mediaPage: {
    sides: typeof sides;
    order(who: keyof typeof sides, order: MediaOrder): Promise<number | string>;
  };
}
globalThis.mediaPage = {
  sides,
  order: (who, order) =>
    sides[who].media.carryOut(order).then(
      () => 0,
      (reason) => (typeof reason === "number" ? reason : String(reason)),
    ),
};
