export interface Point {
  x: number;
  y: number;
}

export interface Size {
  width: number;
  height: number;
}

export interface Bounds extends Point, Size {}

export interface Display {
  id: number;
  bounds: Bounds;
  /** `bounds` without panels and docks. */
  workArea: Bounds;
  scaleFactor: number;
}

/** Sides of a window that follow the pointer. */
export interface Edges {
  left?: boolean;
  right?: boolean;
  top?: boolean;
  bottom?: boolean;
}
