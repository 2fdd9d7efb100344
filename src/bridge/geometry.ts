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
  /** `bounds` without the desktop's panels. */
  workArea: Bounds;
  scaleFactor: number;
}

/** The edges of a window that are being dragged. */
export interface Edges {
  left?: boolean;
  right?: boolean;
  top?: boolean;
  bottom?: boolean;
}
