import type { AnyPush, ArgsOf, Command, EngineLibrary, NativeResult, Notice, ResultOf } from "../bridge/native.ts";
import { FAILED } from "../common/codes/serverError.ts";
import type { ShellWindow } from "../shell/types.ts";
import type { WindowSenders } from "./broadcast.ts";
import type { RequestTable } from "./requestTable.ts";

type CallWindow = "voip" | "voipInvite" | "meeting" | "beRemote" | "remoteCalling" | "remote";

/** Events of a running call go only to its own windows. Video frames would be too much work for all. */
const CALL_EVENTS = new Map<string, CallWindow[]>([
  ["voip/memberChange", ["voip", "beRemote", "remote", "remoteCalling", "voipInvite"]],
  ["meeting/onMemberChange", ["meeting"]],
  ["voip/voipCaptureVideo", ["voip", "meeting", "remote"]],
  ["voip/voipCaptureAudio", ["voip", "meeting"]],
]);

export type NativeBridge = ReturnType<typeof createNativeBridge>;

/** Connects pages and engine: commands go one way, pushes the other. */
export function createNativeBridge(engine: EngineLibrary, { broadcastToOpenWindows, sendToWindowId }: WindowSenders) {
  const callWindows = { voip: 0, voipInvite: 0, meeting: 0, beRemote: 0, remoteCalling: 0, remote: 0 };
  const commandListeners = new Map<Command, CommandListener<Command>>();
  let pushCount = 0;

  /** Rejects when the engine refuses the call or when its answer cannot be read. */
  async function addonInvoke<Name extends Command>(command: Name, args?: ArgsOf<Name>): Promise<ResultOf<Name>> {
    // Arguments that a page has left out arrive as `null`.
    const argsText = args == null ? undefined : JSON.stringify(args);
    const answer = readJson(await new Promise<string>((resolve) => engine.invoke(command, argsText, resolve)));
    if (typeof answer?.code !== "number") throw new Error("the answer is unreadable");
    return { ...answer, data: parseData(answer.code, answer.data) };
  }

  /** Answers in any case, because the page has no time limit of its own. */
  async function answerPage(command: Command, args: ArgsOf<Command>, asker: ShellWindow): Promise<NativeResult> {
    try {
      if (isForHost(args)) throw new Error("no page may ask for it");
      const answer = await addonInvoke(command, args);
      await commandListeners.get(command)?.(args, answer, asker);
      return answer;
    } catch (error) {
      writeMainLog(`[bridge] ${command} failed: ${error}`);
      return { code: FAILED, data: {} };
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
    else broadcastToOpenWindows(numbered);
  }

  /** Answers pages and forwards the engine's events. To be called once. */
  function listen(table: RequestTable, showNotice: (notice?: Notice) => void): void {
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

  /** Has the host informed of a command that a page has sent, before the page gets the answer. */
  function onPageCommand<Name extends Command>(command: Name, heard: CommandListener<Name>): void {
    commandListeners.set(command, heard as unknown as CommandListener<Command>);
  }

  return { addonInvoke, onPageCommand, listen, writeMainLog };
}

type CommandListener<Name extends Command> = (
  args: ArgsOf<Name>,
  answer: ResultOf<Name>,
  asker: ShellWindow,
) => unknown;

/** Pages may open every file in the download folder, so only the host may change which folder it is. */
const isForHost = (args: unknown) =>
  typeof args === "object" && args !== null && "operation" in args && args.operation === "modifyFileDownloadPath";

/** The engine sends data as JSON text inside JSON. Text that is no JSON is the message of a failure. */
function parseData(code: number, data: unknown): unknown {
  if (typeof data !== "string") return code === 0 ? (data ?? {}) : data;
  try {
    return JSON.parse(data);
  } catch {
    return code === 0 ? {} : data;
  }
}

/** An event that cannot be read is still forwarded, without data. */
function parseEvent(text: string): AnyPush {
  const event = readJson(text);
  const eventData = readJson(event?.eventData) ?? {};
  // Data of events without a failure stay text, because their listeners parse it.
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
