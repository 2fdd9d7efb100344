/*
 * Checks where a card lands on a page of fixed size, with one row for each way of opening it.
 */
import { expect, test } from "vitest";
import type { CardHints } from "../../../bridge/profileCard.ts";
import { cardPlace } from "./cardPlace.ts";

const card = { width: 320, height: 350 };
/**
 * The largest place is x = 1000 - 320 - 5 = 675 and y = 710 - 350 - 5 = 355, as in the corner
 * case. A height below 1100 also moves cards of administrators up by 250.
 */
const page = { width: 1000, height: 710 };

test.each<[string, [number, number], CardHints, [number, number]]>([
  ["beside the click", [300, 200], {}, [305, 200]],
  ["in the lower right corner", [900, 600], {}, [675, 355]],
  ["over the rail", [20, 100], {}, [60, 45]],
  ["from the members", [900, 100], { memberListWidth: 250 }, [425, 100]],
  ["from a chat's title", [500, 20], { isTopBar: true, messageTopBarWidth: 600 }, [330, 60]],
  ["from what was found", [80, 300], { ChatListSearchLeft: 80, ChatListSearchwidth: 240, iconTop: 120 }, [364, 180]],
  ["from a group's administrators", [500, 400], { fromGroupManageInfoView: true }, [500, 150]],
  ["from the first of them", [900, 100], { fromGroupManageInfoView: true }, [675, 0]],
])("the place of a card opened %s", (_, [x, y], hints, place) => {
  // Compares the values in the order of the properties, so x has to come before y in the result.
  expect(Object.values(cardPlace({ x, y }, card, page, hints))).toEqual(place);
});
