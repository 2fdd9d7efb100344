import type { AnyPush, ArgsOf, Command, EngineLibrary, NativeResult, Notice, ResultOf } from "../bridge/native.ts";
import type { ShellWindow } from "../shell/types.ts";
import type { WindowSenders } from "./broadcast.ts";
import type { RequestTable } from "./requestTable.ts";

type CallWindow = "voip" | "voipInvite" | "meeting" | "beRemote" | "remoteCalling" | "remote";

/** Events of a running call concern its own windows only, and frames are too heavy for all. */
const CALL_EVENTS = new Map<string, CallWindow[]>([
  ["voip/memberChange", ["voip", "beRemote", "remote", "remoteCalling", "voipInvite"]],
  ["meeting/onMemberChange", ["meeting"]],
  ["voip/voipCaptureVideo", ["voip", "meeting", "remote"]],
  ["voip/voipCaptureAudio", ["voip", "meeting"]],
]);

export type NativeBridge = ReturnType<typeof createNativeBridge>;

/** The host's end of the roads between pages and engine. */
export function createNativeBridge(
  engine: EngineLibrary,
  { broadcastToVisibleWindows, sendToWindowId }: WindowSenders,
) {
  const callWindows = { voip: 0, voipInvite: 0, meeting: 0, beRemote: 0, remoteCalling: 0, remote: 0 };
  const heeding = new Map<Command, Heed<Command>>();
  let pushCount = 0;

  /** Fails when the engine refuses the call or its answer is unreadable. */
  async function addonInvoke<Name extends Command>(command: Name, args?: ArgsOf<Name>): Promise<ResultOf<Name>> {
    // A page's missing arguments arrive as null.
    const argsText = args == null ? undefined : JSON.stringify(args);
    const answer = readJson(await new Promise<string>((resolve) => engine.invoke(command, argsText, resolve)));
    if (typeof answer?.code !== "number") throw new Error("the answer is unreadable");
    return { ...answer, data: parseData(answer.code, answer.data) };
  }

  /** Whatever happens, the page gets an answer: it waits without end. */
  async function answerPage(command: Command, args: ArgsOf<Command>, asker: ShellWindow): Promise<NativeResult> {
    try {
      if (isForHost(args)) throw new Error("no page may ask for it");
      const answer = await addonInvoke(command, args);
      await heeding.get(command)?.(args, answer, asker);
      return answer;
    } catch (error) {
      writeMainLog(`[bridge] ${command} failed: ${error}`);
      return { code: 1, data: {} };
    }
  }

  function writeMainLog(msg: string): void {
    try {
      engine.invoke("debug/writeLog", JSON.stringify({ logs: [{ level: 0, msg }] }), () => {});
    } catch (error) {
      console.error(msg, error);
    }
  }

  function push(event: AnyPush): void {
    const numbered = { ...event, pushSeq: ++pushCount };
    const targets = event.eventName === "media/order" ? [event.eventData.holder] : CALL_EVENTS.get(event.eventName);
    if (targets) for (const target of targets) sendToWindowId(callWindows[target], numbered);
    else broadcastToVisibleWindows(numbered);
  }

  /** Serves pages and starts the engine's events. To be called once. */
  function listen(table: RequestTable, showNotice: (notice: Notice) => void): void {
    table.listen({
      "ipc-channel-renderer-2-main": async ({ window }, reply, command, args) => {
        const result = await answerPage(command, args, window);
        if (!window.isDestroyed()) window.send(reply, result);
      },
      setVoipWinId: (_, id) => {
        callWindows.voip = id;
      },
      setVoipInviteWinId: (_, id) => {
        callWindows.voipInvite = id;
      },
      setMeetingWinId: (_, id) => {
        callWindows.meeting = id;
      },
      setBeRemoteWinId: (_, id) => {
        callWindows.beRemote = id;
      },
      setRemoteCallingWinId: (_, id) => {
        callWindows.remoteCalling = id;
      },
      setRemoteWinId: (_, id) => {
        callWindows.remote = id;
      },
      holdMedia: ({ window }, holder) => {
        callWindows[holder] = window.id;
      },
    });

    const pusher = engine.createPusher();
    pusher.on("kelvoNotice", showNotice);
    pusher.on("kelvoSdkEvent", (text) => push(parseEvent(text)));
    pusher.on("kelvoVoipVideoEvent", (width, height, zoom, userId, imageData) => {
      const data = { width, height, userId, imageData, zoom };
      push({ eventName: "voip/voipCaptureVideo", eventData: { code: 0, data } });
    });
    pusher.on("kelvoVoipAudioEvent", (voiceData) => {
      push({ eventName: "voip/voipCaptureAudio", eventData: { code: 0, data: { voiceData } } });
    });
  }

  /** The host hears what pages have the engine do, before they get the answer. */
  function heed<Name extends Command>(command: Name, heard: Heed<Name>): void {
    heeding.set(command, heard as unknown as Heed<Command>);
  }

  return { addonInvoke, heed, listen, writeMainLog };
}

type Heed<Name extends Command> = (args: ArgsOf<Name>, answer: ResultOf<Name>, asker: ShellWindow) => unknown;

/** Pages may open whatever lies among the downloads: only the host says where they are. */
const isForHost = (args: unknown) =>
  typeof args === "object" && args !== null && "operation" in args && args.operation === "modifyFileDownloadPath";

/** The engine puts JSON text into JSON text. Plain text is a message of failure. */
function parseData(code: number, data: unknown): unknown {
  if (typeof data !== "string") return code === 0 ? (data ?? {}) : data;
  try {
    return JSON.parse(data);
  } catch {
    return code === 0 ? {} : data;
  }
}

/** An event that cannot be read still arrives, without data. */
function parseEvent(text: string): AnyPush {
  const event = readJson(text);
  const eventData = readJson(event?.eventData) ?? {};
  // Events without a failure carry their data as text: that is how their listeners take it.
  if (eventData.code) eventData.data = parseData(eventData.code, eventData.data);
  return { ...event, eventData };
}

function readJson(text: string) {
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}
