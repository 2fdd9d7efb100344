import type { UserId } from "../../../bridge/ids.ts";
import type { ConnectionReport, MediaCommands, MediaOrder, Signal } from "../../../bridge/media.ts";
import { createQueue } from "../../../common/queue.ts";
import { closeScreen, type Device, fitCamera, isPluggedIn, openDevice, openScreen } from "./devices.ts";
import { type Picture, readFrames } from "./frames.ts";
import type { LostDevice } from "./lostDevice.ts";
import { type Input, MemberConnection } from "./memberConnection.ts";

export type MediaReport = MediaCommands["media/report"]["args"];

/** What a room's media need from their window. */
export interface Surroundings {
  /** Whether the person's own picture is in sight. Reading it would otherwise waste half a processor core. */
  showsOwn: boolean;
  /** Without `userId` it is the picture that this side sends. */
  show(picture: Picture, userId?: UserId): void;
  signal(connectionId: string, signal: Signal): void;
  report(report: MediaReport): void;
  input(connectionId: string, input: Input): void;
  lost(loss: LostDevice): void;
}

const LOOK_EACH_MS = 500;
/** More often would cost too much, because the sound system is asked. */
const LOOK_FOR_DEVICES_EACH_MS = 2000;
/** Out of 1. Breathing and fans stay below it. */
const VOICE_LEVEL = 0.01;
/** Shorter pauses between words do not count as silence. */
const SILENT_AFTER_MS = 1000;

type Carried = { [Name in MediaOrder["do"]]: (order: Extract<MediaOrder, { do: Name }>) => Promise<unknown> | void };

/** Devices of this computer and connections to the other members, for one room at a time. */
export class RoomMedia {
  readonly #around: Surroundings;
  readonly #connections = new Map<string, MemberConnection>();
  readonly #states = new Map<string, ConnectionReport["state"]>();
  #microphone: MediaStreamTrack | undefined;
  #camera: MediaStreamTrack | undefined;
  #screen: MediaStreamTrack | undefined;
  #shown: MediaStreamTrack | undefined;
  #stopShowing: (() => void) | undefined;
  #isMuted = false;
  #isLow = false;
  #volume = 100;
  #isTalking = false;
  #heardVoiceAt = -SILENT_AFTER_MS;
  #isScreenSent = false;
  #looking: ReturnType<typeof setInterval> | undefined;
  #lookingForDevices: ReturnType<typeof setInterval> | undefined;
  /** Changes of devices run one after the other: one that is being opened can only be closed afterwards. */
  #changes = createQueue(1);
  /** The number of the room. Whatever was begun for an earlier room is released at once. */
  #room = 0;

  constructor(around: Surroundings) {
    this.#around = around;
  }

  /** Rejects with the code of a device that cannot be used. */
  async carryOut<Name extends MediaOrder["do"]>(order: Extract<MediaOrder, { do: Name }>): Promise<void> {
    const carried = this.#carried as Carried;
    await carried[order.do as Name](order);
  }

  readonly #carried: Carried = {
    device: ({ device, isOpen }) => this.#inTurn(() => (isOpen ? this.#open(device) : this.#close(device))),
    mute: ({ isMuted }) => {
      this.#isMuted = isMuted;
      if (this.#microphone) this.#microphone.enabled = !isMuted;
      else if (!isMuted) return this.#inTurn(() => this.#open("microphone"));
    },
    speaker: ({ volume }) => {
      this.#volume = volume;
      for (const connection of this.#connections.values()) connection.setVolume(volume);
    },
    connect: ({ connectionId, userId, calls }) => this.#connect(connectionId, userId, calls),
    signal: ({ connectionId, signal }) => this.#connections.get(connectionId)?.hear(signal),
    disconnect: ({ connectionId }) => this.#disconnect(connectionId),
    screen: ({ isOpen, drawMouse }) => this.#inTurn(() => (isOpen ? this.#openScreen(drawMouse) : this.#closeScreen())),
    quality: ({ isLow }) => {
      this.#isLow = isLow;
      return this.#send();
    },
    operate: ({ operations }) => {
      for (const connection of this.#connections.values()) connection.operate(operations);
    },
    end: () => this.end(),
  };

  #inTurn<Result>(change: () => Promise<Result>): Promise<Result> {
    const room = this.#room;
    return this.#changes(async () => {
      if (room !== this.#room) throw new Error("The room is over");
      return change();
    });
  }

  // ---------- Devices ----------

  #opened(device: Device): MediaStreamTrack | undefined {
    return device === "camera" ? this.#camera : this.#microphone;
  }

  async #open(device: Device) {
    if (this.#opened(device)) return;
    const track = await this.#ofThisRoom(openDevice(device));
    if (device === "camera") {
      this.#camera = track;
      await this.#fitCamera();
    } else {
      this.#microphone = track;
      track.enabled = !this.#isMuted;
    }
    this.#lookingForDevices ??= setInterval(() => this.#lookForDevices(), LOOK_FOR_DEVICES_EACH_MS);
    await this.#send();
  }

  async #close(device: Device) {
    const track = this.#opened(device);
    if (device === "camera") this.#camera = undefined;
    else this.#microphone = undefined;
    track?.stop();
    await this.#send();
  }

  #lookForDevices() {
    this.#inTurn(() => this.#replaceUnplugged()).catch(() => {}); // fails only when the room is closed
  }

  /** Replaces an unplugged device by another one of its kind. */
  async #replaceUnplugged() {
    const room = this.#room;
    for (const device of ["camera", "microphone"] as const) {
      const track = this.#opened(device);
      if (!track || (await isPluggedIn(track))) continue;
      await this.#close(device);
      const isReplaced = await this.#open(device).then(
        () => true,
        () => false,
      );
      if (room === this.#room) this.#around.lost({ device, isReplaced });
    }
  }

  async #openScreen(drawMouse: boolean) {
    if (this.#screen) return;
    this.#screen = await this.#ofThisRoom(openScreen(drawMouse));
    this.#screen.onended = () => this.#closeScreen(); // ended by the browser or the system
    await this.#send();
  }

  async #closeScreen() {
    const screen = this.#screen;
    this.#screen = undefined;
    this.#tellScreen(false);
    await this.#send();
    if (screen) void closeScreen(screen);
  }

  async #ofThisRoom(opening: Promise<MediaStreamTrack>): Promise<MediaStreamTrack> {
    const room = this.#room;
    const track = await opening;
    if (room === this.#room) return track;
    track.stop();
    throw new Error("The room is over");
  }

  /** A camera with only one size stays as it is. */
  async #fitCamera() {
    if (this.#camera) await fitCamera(this.#camera, this.#connections.size > 1).catch(() => {});
  }

  /** The screen is sent in the place of the camera. The person's own picture shows the same. */
  async #send() {
    const picture = this.#screen ?? this.#camera;
    if (picture !== this.#shown) {
      this.#stopShowing?.();
      this.#shown = picture;
      this.#stopShowing = picture && readFrames(picture, (frame) => this.#showOwn(frame));
    }
    await Promise.all([...this.#connections.values()].map((connection) => connection.send(this.#outgoing)));
  }

  get #outgoing() {
    return {
      sound: this.#microphone ?? null,
      picture: this.#screen ?? this.#camera ?? null,
      isLow: this.#isLow,
    };
  }

  #showOwn(picture: Picture) {
    if (this.#around.showsOwn) this.#around.show(picture);
    if (!this.#screen || ![...this.#connections.values()].some(({ isConnected }) => isConnected)) return;
    this.#tellScreen(true);
    if (!this.#around.showsOwn) this.#stopShowing?.();
  }

  #tellScreen(isScreenSent: boolean) {
    if (isScreenSent === this.#isScreenSent) return;
    this.#isScreenSent = isScreenSent;
    this.#around.report({ isScreenSent });
  }

  // ---------- The others ----------

  #connect(connectionId: string, userId: UserId, calls: boolean) {
    this.#disconnect(connectionId);
    const connection = new MemberConnection(calls, this.#volume, this.#outgoing, {
      signal: (signal) => this.#around.signal(connectionId, signal),
      picture: (picture) => this.#around.show(picture, userId),
      input: (input) => this.#around.input(connectionId, input),
    });
    this.#connections.set(connectionId, connection);
    this.#looking ??= setInterval(() => this.#look(), LOOK_EACH_MS);
    this.#fitCamera();
  }

  #disconnect(connectionId: string) {
    this.#connections.get(connectionId)?.close();
    this.#connections.delete(connectionId);
    this.#states.delete(connectionId);
    this.#fitCamera();
  }

  /** Reports changes since the last look to the engine. */
  async #look() {
    const room = this.#room;
    const seen = await Promise.all(
      [...this.#connections].map(async ([id, connection]) => ({ id, ...(await connection.look()) })),
    );
    if (room !== this.#room) return;
    const now = performance.now();
    if (seen.some(({ ownLevel }) => ownLevel > VOICE_LEVEL)) this.#heardVoiceAt = now;
    const isTalking = now - this.#heardVoiceAt < SILENT_AFTER_MS;
    const connections = seen
      .filter(({ id, state }) => this.#connections.has(id) && state !== (this.#states.get(id) ?? "good"))
      .map(({ id, state }) => ({ connectionId: id, state }));
    for (const { connectionId, state } of connections) this.#states.set(connectionId, state);
    const report: MediaReport = {
      ...(isTalking !== this.#isTalking && { isTalking }),
      ...(connections.length > 0 && { connections }),
    };
    this.#isTalking = isTalking;
    if (Object.keys(report).length > 0) this.#around.report(report);
  }

  /** Releases everything. Another room may follow. */
  end(): void {
    this.#room++;
    clearInterval(this.#looking);
    clearInterval(this.#lookingForDevices);
    for (const id of [...this.#connections.keys()]) this.#disconnect(id);
    for (const track of [this.#microphone, this.#camera, this.#screen]) track?.stop();
    this.#stopShowing?.();
    this.#microphone = this.#camera = this.#screen = this.#shown = this.#stopShowing = undefined;
    this.#looking = this.#lookingForDevices = undefined;
    this.#isMuted = this.#isLow = this.#isTalking = this.#isScreenSent = false;
    this.#volume = 100;
    this.#changes = createQueue(1); // so that the next room does not wait for a device that is still being opened
  }
}
