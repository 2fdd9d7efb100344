import { expect, test } from "vitest";
import { ref } from "vue";
import { useView, zoomed } from "./useView.ts";

test("the wheel zooms in steps of a fifth, stops at the fitted size, and has limits", () => {
  const way = (from: number, factor: number, steps: number) =>
    Array.from({ length: steps }, () => {
      from = zoomed(from, factor);
      return from;
    });
  expect(way(100, 1, 14)).toEqual([120, 144, 172, 206, 247, 296, 355, 426, 511, 613, 735, 882, 1000, 1000]);
  expect(way(100, -1, 11)).toEqual([80, 64, 52, 42, 34, 28, 23, 19, 16, 15, 15]);
  expect(zoomed(80, 1)).toBe(100);
});

const wheel = (timeStamp: number, deltaY: number) => ({ timeStamp, deltaY }) as WheelEvent;

test("a turned picture fits the window, and a dragged one never leaves empty space if it is larger", () => {
  const view = useView(ref({ width: 1000, height: 500 }), ref({ width: 400, height: 400 }));
  expect(view.style.value).toMatchObject({ width: "400px", height: "200px" });
  view.drag(10, 0);
  view.turn();
  expect(view.style.value).toMatchObject({ width: "400px", height: "200px" });
  expect(view.style.value.transform).toContain("rotate(90deg)");

  expect(view.zoom(wheel(100, -1))).toBe(true);
  expect(view.zoom(wheel(120, -1))).toBe(false);
  view.drag(50, 100);
  // The visible size is 240 by 480: there is room at the sides, and 40 are beyond the edge.
  expect(view.style.value.transform).toContain("translate(calc(0px - 50%), calc(40px - 50%))");
});
