/** The parts of the X client library that only tests use. */
declare module "x11" {
  interface XEvent {
    /** The position of the pointer on the display. */
    rootx: number;
    rooty: number;
  }

  interface ScreenSaver {
    /** Keeps the screen bright, or no longer does. */
    Suspend(on: boolean): void;
  }

  interface RandR {
    majorOpcode: number;
    GetScreenResources(window: number, reply: Reply<{ outputs: number[] }>): void;
  }
}
