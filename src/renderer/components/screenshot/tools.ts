import type { Thickness, Tool } from "./strokes.ts";

/** `middle`: the centre of the tool's button in the toolbar. */
export const TOOLS: Record<Tool, { name: string; path: string; middle: number }> = {
  rectangle: {
    name: "矩形",
    middle: 24,
    path: "M5 3h14a2 2 0 0 1 2 2v14a2 2 0 0 1-2 2H5a2 2 0 0 1-2-2V5a2 2 0 0 1 2-2Z",
  },
  ellipse: { name: "椭圆", middle: 66, path: "M22 12A10 10 0 1 1 2 12A10 10 0 0 1 22 12Z" },
  arrow: { name: "箭头", middle: 108, path: "M13 5h6v6M19 5 5 19" },
  curve: {
    name: "画笔",
    middle: 150,
    path: "M21.174 6.812a1 1 0 0 0-3.986-3.987L3.842 16.174a2 2 0 0 0-.5.83l-1.321 4.352a.5.5 0 0 0 .623.622l4.353-1.320a2 2 0 0 0 .830-.497zM15 5l4 4",
  },
  mosaic: {
    name: "马赛克",
    middle: 192,
    path: "M12 3v18M3 12h18M5 3h14a2 2 0 0 1 2 2v14a2 2 0 0 1-2 2H5a2 2 0 0 1-2-2V5a2 2 0 0 1 2-2Z",
  },
  text: { name: "文字", middle: 234, path: "M12 4v16M4 7V5a1 1 0 0 1 1-1h14a1 1 0 0 1 1 1v2M9 20h6" },
};

/** The distance between the left edges of the toolbar and of the options. Short options are near their button. */
export const optionsStart = (tool: Tool): number => (tool === "mosaic" ? 140 : 0);

export interface Looks {
  colour: string;
  thickness: Thickness;
  textSize: number;
}

export const THICKNESSES: { thickness: Thickness; name: string }[] = [
  { thickness: 3, name: "细" },
  { thickness: 5, name: "中" },
  { thickness: 7, name: "粗" },
];
export const TEXT_SIZES = [26, 24, 22, 20, 18];
export const COLOURS = [
  { name: "红色", colour: "rgb(255, 38, 0)" },
  { name: "黄色", colour: "rgb(255, 235, 0)" },
  { name: "绿色", colour: "rgb(97, 237, 0)" },
  { name: "蓝色", colour: "rgb(0, 180, 255)" },
  { name: "灰色", colour: "rgb(103, 103, 103)" },
  { name: "白色", colour: "rgb(255, 255, 255)" },
];
export const FIRST_LOOKS: Looks = { colour: "rgb(255, 38, 0)", thickness: 5, textSize: 22 };
