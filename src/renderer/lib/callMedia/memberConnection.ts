import type { Size } from "../../../bridge/geometry.ts";
import type { ConnectionReport, RemoteOperation, Signal } from "../../../bridge/media.ts";
import { type Picture, readFrames } from "./frames.ts";

/** Tracks that are sent to all members. */
export interface Outgoing {
  sound: MediaStreamTrack | null;
  picture: MediaStreamTrack | null;
  isLow: boolean;
}

/** Mouse and key events for the other computer, and the size in which the person sees its screen. */
export interface Input {
  operations: RemoteOperation[];
  picture: Size;
}

interface Heard {
  signal(signal: Signal): void;
  picture(picture: Picture): void;
  input(input: Input): void;
}

/** Only loopback addresses are used: all clients run on the same machine, and they work without a network. */
const STAYS_HERE = / udp \d+ (127\.0\.0\.1|::1) /i;
const WEAK_AFTER_MS = 2000;
const LOW = { maxBitrate: 300_000, maxFramerate: 5 };
/** An empty message shows that this side is still there. */
const SIGN_OF_LIFE = "";
/** Longer messages cannot come from a person's hands. */
const LONGEST_MESSAGE = 64_000;

/** The connection to one other member: sound, pictures and input. */
export class MemberConnection {
  /** One transport for everything, because each further one would need addresses of its own. */
  readonly #peer = new RTCPeerConnection({ bundlePolicy: "max-bundle" });
  readonly #channel = this.#peer.createDataChannel("operations", { negotiated: true, id: 0 });
  readonly #loudspeaker = new Audio();
  readonly #heard: Heard;
  #outgoing: Outgoing;
  #stopReading: (() => void) | undefined;
  #seen: Size | undefined;
  #packets = 0;
  #heardAt = performance.now();

  constructor(calls: boolean, volume: number, outgoing: Outgoing, heard: Heard) {
    this.#heard = heard;
    this.#outgoing = outgoing;
    this.setVolume(volume);
    this.#peer.onicecandidate = ({ candidate }) => {
      if (!candidate || !STAYS_HERE.test(candidate.candidate)) return;
      const { sdpMid, sdpMLineIndex } = candidate;
      heard.signal({ kind: "candidate", candidate: candidate.candidate, sdpMid, sdpMLineIndex });
    };
    this.#peer.ontrack = ({ track }) => this.#receive(track);
    this.#channel.onmessage = ({ data }) => this.#readInput(data);
    if (!calls) return;
    // Places for sound and picture exist from the start, so that nothing that is opened later needs a new offer.
    this.#peer.addTransceiver("audio");
    this.#peer.addTransceiver("video");
    this.#say().catch(reportError);
  }

  async hear(signal: Signal): Promise<void> {
    if (signal.kind === "candidate") {
      if (STAYS_HERE.test(signal.candidate)) await this.#peer.addIceCandidate(signal);
      return;
    }
    await this.#peer.setRemoteDescription({ type: signal.kind, sdp: signal.sdp });
    if (signal.kind === "offer") await this.#say();
  }

  /** The first description is an offer, the reply to one is an answer. */
  async #say() {
    for (const transceiver of this.#peer.getTransceivers()) transceiver.direction = "sendrecv";
    await this.send(this.#outgoing);
    await this.#peer.setLocalDescription();
    const { type, sdp } = this.#peer.localDescription!;
    this.#heard.signal({ kind: type as "offer" | "answer", sdp });
  }

  async send(outgoing: Outgoing): Promise<void> {
    this.#outgoing = outgoing;
    const [sound, picture] = this.#peer.getTransceivers();
    await Promise.all([sound?.sender.replaceTrack(outgoing.sound), picture?.sender.replaceTrack(outgoing.picture)]);
    await this.#setQuality(picture?.sender);
  }

  async #setQuality(sender: RTCRtpSender | undefined) {
    const parameters = sender?.getParameters();
    const [encoding] = parameters?.encodings ?? [];
    const { isLow } = this.#outgoing;
    if (!sender || !parameters || !encoding || "maxBitrate" in encoding === isLow) return;
    const { maxBitrate, maxFramerate, ...usual } = encoding;
    await sender.setParameters({ ...parameters, encodings: [isLow ? { ...usual, ...LOW } : usual] });
  }

  #receive(track: MediaStreamTrack) {
    if (track.kind === "video") {
      this.#stopReading = readFrames(track, (picture) => {
        this.#seen = { width: picture.width, height: picture.height };
        this.#heard.picture(picture);
      });
    } else {
      this.#loudspeaker.srcObject = new MediaStream([track]);
      this.#loudspeaker.play().catch(() => {}); // it was released before it began to play
    }
  }

  /** 0 to 100. */
  setVolume(volume: number): void {
    this.#loudspeaker.volume = Math.min(Math.max(volume / 100, 0), 1);
  }

  /** Ignored before the first picture, because positions refer to it. */
  operate(operations: RemoteOperation[]): void {
    if (this.#seen) this.#channel.send(JSON.stringify({ operations, picture: this.#seen } satisfies Input));
  }

  /** The engine checks the contents. */
  #readInput(text: unknown) {
    if (typeof text !== "string" || text === SIGN_OF_LIFE || text.length > LONGEST_MESSAGE) return;
    const { operations, picture }: Input = JSON.parse(text);
    this.#heard.input({ operations, picture });
  }

  /** Answers the state of the connection. Also sends the sign that this side is there. */
  async look(): Promise<{ state: ConnectionReport["state"]; ownLevel: number }> {
    if (this.#channel.readyState === "open") this.#channel.send(SIGN_OF_LIFE);
    let ownLevel = 0;
    let packets = 0;
    for (const [, stats] of await this.#peer.getStats()) {
      if (stats.type === "transport") packets = stats.packetsReceived;
      if (stats.type === "media-source" && stats.kind === "audio") ownLevel = stats.audioLevel ?? 0;
    }
    const now = performance.now();
    if (packets !== this.#packets) this.#heardAt = now;
    this.#packets = packets;
    const isGone = ["disconnected", "failed", "closed"].includes(this.#peer.connectionState);
    const isWeak = packets > 0 && now - this.#heardAt > WEAK_AFTER_MS;
    return { state: isGone ? "gone" : isWeak ? "weak" : "good", ownLevel };
  }

  get isConnected(): boolean {
    return this.#peer.connectionState === "connected";
  }

  close(): void {
    this.#stopReading?.();
    this.#loudspeaker.srcObject = null;
    this.#peer.close();
  }
}
