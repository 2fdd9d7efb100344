import { open, realpath } from "node:fs/promises";
import { join, sep } from "node:path";
import type { ConversationStateCommands } from "../../bridge/commands/conversation.ts";
import type { MessageCommands } from "../../bridge/commands/message.ts";
import type { MessageId } from "../../bridge/ids.ts";
import { ContentType } from "../../common/codes/message.ts";
import { FAILED, Refusal } from "../answers.ts";
import type { Context, Handlers } from "../context.ts";
import type { Writer } from "../data/database.ts";
import { addFile } from "./files.ts";
import { messagesById } from "./records.ts";
import { makeSpeech } from "./speaking.ts";

/** First bytes of sounds that the browser can play: WAV, Ogg, and MP3 with or without a title. */
const PLAYABLE = [/^RIFF.{4}WAVE/s, /^OggS/, /^ID3/, /^\xff[\xe2-\xff]/];

/** There is no speech recognition. The words of sample voice messages are stored under this id. */
const wordsBeside = (voice: string) => `${voice}:words`;

export function addVoice(organisation: Writer, words: string): { fileId: string; voiceTime: number } {
  const { sound, seconds } = makeSpeech(words);
  const fileId = addFile(organisation, "voice.wav", sound);
  addFile(organisation, "voice.txt", Buffer.from(words), wordsBeside(fileId));
  return { fileId, voiceTime: seconds };
}

export const decoding: Handlers<Pick<MessageCommands, "message/decodeVoice">> = {
  "message/decodeVoice": async ({ saveFilePath }, { dataDir }) => {
    const path = await realpath(saveFilePath);
    if (!path.startsWith(join(await realpath(dataDir), sep))) throw new Refusal(FAILED);
    const file = await open(path);
    try {
      const head = Buffer.alloc(12);
      await file.read(head);
      if (!PLAYABLE.some((beginning) => beginning.test(head.toString("latin1")))) throw new Refusal(FAILED);
    } finally {
      await file.close();
    }
    return { fileLocalPath: path };
  },
};

export const voiceCommands: Handlers<Pick<ConversationStateCommands, "conversation/convertVoice2Text">> = {
  "conversation/convertVoice2Text": ({ serverId }, context: Context) => {
    const { organisation, me } = context;
    const [message] = messagesById(context, me, [serverId as MessageId]);
    const words =
      message?.contentType === ContentType.VOICE &&
      organisation.row<{ bytes: Uint8Array }>`
        SELECT bytes FROM file_parts WHERE file = ${wordsBeside(message.fileId)}`;
    if (!words) throw new Refusal(FAILED);
    return { result: Buffer.from(words.bytes).toString() };
  },
};
