/** What tests need of the X client library beyond the shell's part. */
declare module "x11" {
  interface XClient {
    GetWindowAttributes(window: number, reply: Reply<{ mapState: number; allEventMasks: number }>): void;
    require(name: "xtest", reply: Reply<XTest>): void;
    seq_num: number;
    pack_stream: { put(request: Buffer): void; submit(): void };
  }

  interface RandR {
    majorOpcode: number;
    GetScreenResources(window: number, reply: Reply<{ outputs: number[] }>): void;
  }

  interface XTest {
    KeyPress: number;
    KeyRelease: number;
    ButtonPress: number;
    ButtonRelease: number;
    MotionNotify: number;
    FakeInput(type: number, detail: number, time: number, window: number, x: number, y: number): void;
  }
}
