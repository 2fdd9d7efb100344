/** What tests need of the X client library beyond the shell's part. */
declare module "x11" {
  interface XClient {
    GetWindowAttributes(window: number, reply: Reply<{ mapState: number; allEventMasks: number }>): void;
    seq_num: number;
    pack_stream: { put(request: Buffer): void; submit(): void };
  }

  interface XEvent {
    /** Of the pointer: its place on the display. */
    rootx: number;
    rooty: number;
  }

  interface RandR {
    majorOpcode: number;
    GetScreenResources(window: number, reply: Reply<{ outputs: number[] }>): void;
  }
}
