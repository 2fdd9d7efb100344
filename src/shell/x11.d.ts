/** The part of the X client library that the shell uses. */
declare module "x11" {
  export type Reply<T> = (error: Error | null, value: T) => void;

  export interface XEvent {
    type: number;
    name: string;
    wid: number;
    parent: number;
    overrideRedirect: boolean;
    atom: number;
    /** For a changed property: 0 if it has a new value, 1 if it was removed. */
    state: number;
    /** For a change of the focus: where the focus has come from. */
    detail: number;
    /** For a change of the focus: whether a program only holds the keyboard for a while (1 and 2). */
    mode: number;
    x: number;
    y: number;
    width: number;
    height: number;
    /** The code of a key, or the number of a button. */
    keycode: number;
    /** The modifiers and buttons that were held. */
    buttons: number;
    /** The child of the root window at the pointer. */
    child: number;
    time: number;
    /** For a change of shape: the window, and whether it still has a shape. */
    window: number;
    shaped: number;
    /** For a message of another program: its name and content. */
    message_type: number;
    data: number[];
    /** For a program that wants our data: the window and property for the answer, and the wanted type. */
    requestor: number;
    selection: number;
    target: number;
    property: number;
  }

  export interface XClient {
    on(name: "event", listener: (event: XEvent) => void): void;
    on(name: "error", listener: (error: Error) => void): void;
    on(name: "end", listener: () => void): void;
    off(name: "event", listener: (event: XEvent) => void): void;
    AllocID(): number;
    /** Mode 0 adds to those who may use the display, 1 removes from them. */
    ChangeHosts(mode: 0 | 1, family: number, address: Buffer): void;
    /** Stops the requests of all other programs until `UngrabServer` is called. */
    GrabServer(): void;
    UngrabServer(): void;
    CreateWindow(
      id: number,
      parent: number,
      x: number,
      y: number,
      width: number,
      height: number,
      borderWidth: number,
      depth: number,
      windowClass: number,
      visual: number,
      values: Record<string, number>,
    ): void;
    DestroyWindow(window: number): void;
    GetWindowAttributes(
      window: number,
      reply: Reply<{ visual: number; colormap: number; mapState: number; allEventMasks: number }>,
    ): void;
    CreatePixmap(id: number, drawable: number, depth: number, width: number, height: number): void;
    FreePixmap(pixmap: number): void;
    CreateGC(id: number, drawable: number, values: { subwindowMode?: 0 | 1; graphicsExposures?: 0 | 1 }): void;
    FreeGC(pen: number): void;
    CopyArea(
      from: number,
      to: number,
      pen: number,
      fromX: number,
      fromY: number,
      toX: number,
      toY: number,
      width: number,
      height: number,
    ): void;
    SetSelectionOwner(owner: number, selection: number, time: number): void;
    CreateColormap(id: number, window: number, visual: number, alloc: 0 | 1): void;
    ChangeWindowAttributes(
      window: number,
      values: { eventMask?: number; overrideRedirect?: 0 | 1; backgroundPixmap?: number },
    ): void;
    ConfigureWindow(window: number, values: { x?: number; y?: number; width?: number; height?: number }): void;
    ReparentWindow(window: number, parent: number, x: number, y: number): void;
    MapWindow(window: number): void;
    UnmapWindow(window: number): void;
    RaiseWindow(window: number): void;
    LowerWindow(window: number): void;
    SetInputFocus(window: number, revertTo: number): void;
    GetInputFocus(reply: Reply<{ focus: number }>): void;
    InternAtom(onlyIfExists: boolean, name: string, reply: Reply<number>): void;
    ChangeProperty(
      mode: number,
      window: number,
      name: number,
      type: number,
      format: 8 | 16 | 32,
      data: Buffer | string | number | number[],
    ): void;
    ConvertSelection(requestor: number, selection: number, target: number, property: number, time: number): void;
    GetProperty(
      remove: number,
      window: number,
      name: number,
      type: number,
      offset: number,
      length: number,
      reply: Reply<{ type: number; data: Buffer }>,
    ): void;
    SendEvent(
      destination: number,
      propagate: 0 | 1,
      eventMask: number,
      event:
        | { name: "UnmapNotify"; event: number; wid: number; fromConfigure: 0 | 1 }
        | { name: "VisibilityNotify"; wid: number; state: number }
        | { name: "FocusIn" | "FocusOut"; wid: number; detail: number; mode: number }
        | {
            name: "SelectionNotify";
            requestor: number;
            selection: number;
            target: number;
            property: number;
            time: number;
          },
    ): void;
    SendClientMessage(
      destination: number,
      window: number,
      type: number,
      format: 32,
      data: number[],
      eventMask?: number,
    ): void;
    TranslateCoordinates(
      from: number,
      to: number,
      x: number,
      y: number,
      reply: Reply<{ destX: number; destY: number; child: number }>,
    ): void;
    GetImage(
      format: 2,
      drawable: number,
      x: number,
      y: number,
      width: number,
      height: number,
      planes: number,
      reply: Reply<{ depth: number; visualId: number; data: Buffer }>,
    ): void;
    GetGeometry(
      window: number,
      reply: Reply<{ xPos: number; yPos: number; width: number; height: number; windowid: number; depth: number }>,
    ): void;
    GrabButton(
      window: number,
      ownerEvents: 0 | 1,
      eventMask: number,
      pointerMode: number,
      keyboardMode: number,
      confineTo: number,
      cursor: number,
      button: number,
      modifiers: number,
    ): void;
    UngrabButton(window: number, button: number, modifiers: number): void;
    GrabKey(
      window: number,
      ownerEvents: 0 | 1,
      modifiers: number,
      keycode: number,
      pointerMode: number,
      keyboardMode: number,
      /** Gets an error if another program uses the key. */
      reply?: Reply<void>,
    ): void;
    UngrabKey(window: number, keycode: number, modifiers: number): void;
    GrabKeyboard(
      window: number,
      ownerEvents: 0 | 1,
      time: number,
      pointerMode: number,
      keyboardMode: number,
      reply: Reply<number>,
    ): void;
    UngrabKeyboard(time: number): void;
    AllowEvents(mode: number, time: number): void;
    /** The answer has one bit for each key that is held. */
    QueryKeymap(reply: Reply<Buffer>): void;
    GetKeyboardMapping(first: number, count: number, reply: Reply<number[][]>): void;
    QueryTree(window: number, reply: Reply<{ parent: number; children: number[] }>): void;
    QueryPointer(window: number, reply: Reply<{ rootX: number; rootY: number; keyMask: number }>): void;
    require(name: "randr", reply: Reply<RandR>): void;
    require(name: "xinerama", reply: Reply<Xinerama>): void;
    require(name: "screen-saver", reply: Reply<ScreenSaver>): void;
    require(name: "xinput", reply: Reply<XInput>): void;
    require(name: "shape", reply: Reply<Shape>): void;
    require(name: "composite", reply: Reply<Composite>): void;
    require(name: "render", reply: Reply<Render>): void;
    require(name: "xtest", reply: Reply<XTest>): void;
    require(name: "xkb", reply: Reply<KeyboardExtension>): void;
    terminate(): void;
    /** For requests that the library does not have: the number of the latest one, and what is sent. */
    seq_num: number;
    pack_stream: { put(request: Buffer): void; submit(): void };
  }

  export interface Shape {
    SelectInput(window: number, enable: 0 | 1): void;
    Rectangles(
      operation: number,
      kind: number,
      window: number,
      x: number,
      y: number,
      rectangles: [x: number, y: number, width: number, height: number][],
    ): void;
  }

  /** Creates pointer and keyboard input as if a person had made it. */
  export interface XTest {
    KeyPress: number;
    KeyRelease: number;
    ButtonPress: number;
    ButtonRelease: number;
    MotionNotify: number;
    FakeInput(type: number, detail: number, time: number, window: number, x: number, y: number): void;
  }

  export interface KeyboardExtension {
    majorOpcode: number;
    /** The type of all its events. */
    firstEvent: number;
    EventType: { NewKeyboardNotify: number; MapNotify: number };
    /** Has to be called before any other request of the extension. */
    UseExtension(major: number, minor: number, reply: Reply<unknown>): void;
    SelectEvents(
      keyboard: number,
      affected: number,
      cleared: number,
      selected: number,
      affectedParts: number,
      parts: number,
    ): void;
  }

  export interface Composite {
    RedirectWindow(window: number, update: 0 | 1): void;
    /** Gives a name to the current content of the window. */
    NameWindowPixmap(window: number, pixmap: number): void;
  }

  /** The id of a format in which colours are stored. */
  type PictureFormat = number;

  export interface Render {
    rgb24: PictureFormat;
    findVisualFormat(visual: number): PictureFormat | undefined;
    CreatePicture(id: number, drawable: number, format: PictureFormat, values?: { subwindowMode: 0 | 1 }): void;
    /** The matrix, row by row, leads from a point in the picture to the point in its source. */
    SetPictureTransform(picture: number, matrix: number[]): void;
    SetPictureFilter(picture: number, name: "convolution", kernel: number[]): void;
    FillRectangles(operation: number, picture: number, colour: number[], rectangles: number[]): void;
    Composite(
      operation: number,
      from: number,
      mask: number,
      to: number,
      fromX: number,
      fromY: number,
      maskX: number,
      maskY: number,
      toX: number,
      toY: number,
      width: number,
      height: number,
    ): void;
  }

  export interface RandR {
    SelectInput(window: number, mask: number): void;
    NotifyMask: { ScreenChange: number };
  }

  export interface ScreenSaver {
    /** The time without input is in milliseconds. */
    QueryInfo(drawable: number, reply: Reply<{ idle: number }>): void;
  }

  export interface XInput {
    /** Null on displays that do not have the events below. */
    xi2: { majorVersion: number; minorVersion: number } | null;
    AllMasterDevices: number;
    /** Replaces what was selected before. Events are named as here, after "XI". */
    XISelectEvents(window: number, selection: { deviceId: number; mask: string[] }): void;
  }

  export interface Xinerama {
    /** The primary screen comes first. */
    QueryScreens(reply: Reply<{ x: number; y: number; width: number; height: number }[]>): void;
  }

  /** Which bits of a pixel contain which colour. */
  export interface VisualType {
    red_mask: number;
    green_mask: number;
    blue_mask: number;
  }

  export interface XDisplay {
    client: XClient;
    screen: {
      root: number;
      pixel_width: number;
      pixel_height: number;
      /** The colour formats of windows by the number of bits for a point, then by id. */
      depths: Record<number, Record<number, VisualType>>;
    }[];
    resource_mask: number;
    min_keycode: number;
    max_keycode: number;
  }

  const x11: {
    createClient(options: { display?: string; auth?: { name: string; data: string } }, reply: Reply<XDisplay>): void;
    eventMask: {
      ButtonPress: number;
      PropertyChange: number;
      StructureNotify: number;
      SubstructureNotify: number;
      SubstructureRedirect: number;
      VisibilityChange: number;
      FocusChange: number;
    };
  };
  export default x11;
}
