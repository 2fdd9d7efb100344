/** Messages that are already there when a person opens the chat. */
import type { Locator, Page } from "playwright-core";
import sharp from "sharp";
import { expect } from "vitest";
import type { MessageId } from "../src/bridge/ids.ts";
import type { ForwardedMessage, ForwardedRecord, MessageContent, TextItem } from "../src/bridge/message.ts";
import { ContentType } from "../src/common/codes/message.ts";
import { roomOf } from "../src/engine/conversation/rooms.ts";
import type { Change } from "../src/engine/data/organisation.ts";
import { addFile } from "../src/engine/message/files.ts";
import { post } from "../src/engine/message/posting.ts";
import { CHEN, LIN, openChat, TOGETHER } from "./chatting.ts";
import { eventually } from "./eventually.ts";
import { signIn } from "./signIn.ts";
import { atSignIn } from "./situations.ts";

/**
 * Content is made only once there is a change to work in, because a picture has to be stored with
 * addFile before its url exists.
 */
export type Written = (change: Change) => MessageContent;

export const text =
  (...richMessage: TextItem[]): Written =>
  () => ({ contentType: ContentType.TEXT, richMessage });

/**
 * The width of 200 and height of 50 aren't read from the bytes. They match the defaults of draw,
 * so a picture of another size needs its own in `fields`, which is spread last and wins.
 */
export const picture =
  (name: string, bytes: Uint8Array, fields = {}): Written =>
  (change) => {
    const url = addFile(change, name, bytes);
    return {
      contentType: ContentType.IMAGE,
      url,
      path: "",
      name,
      size: bytes.length,
      width: 200,
      height: 50,
      ...fields,
    };
  };

/** Makes a message for a forwarded record. */
type Item = (change: Change) => ForwardedMessage;

/** A text message in the format of a record. */
export const said =
  (write: Written, fields: Partial<ForwardedMessage> = {}): Item =>
  (change) => {
    // A record calls the kind of a message `type`, where a message has `contentType`. The rest of
    // the content goes in unchanged.
    const { contentType: type, ...content } = write(change);
    // The order of the spreads decides: content replaces the defaults above it, so a picture's
    // file name takes the place of the sender's `name`, and `fields` replaces both.
    return {
      time: 1_790_000_000,
      sender: CHEN,
      uin: CHEN,
      saasUin: "",
      from: "陈志远",
      name: "陈志远",
      corpanyId: "",
      corpanyName: "",
      conversationId: TOGETHER,
      avatarUrl: "",
      showConvNickName: false,
      netStatus: 0,
      ...content,
      type,
      ...fields,
    };
  };

/**
 * The result is itself a Written, so said(record(…)) puts a record inside another. `count` follows
 * the items unless `fields` sets a different one.
 */
export const record =
  (title: string, items: Item[], fields: Partial<ForwardedRecord> = {}): Written =>
  (change) => ({
    contentType: ContentType.FORWARD,
    forwardMessage: {
      title,
      count: items.length,
      isShareHistory: false,
      messages: items.map((item) => item(change)),
      ...fields,
    },
  });

export const draw = (width = 200, height = 50, background = "teal") =>
  sharp({ create: { width, height, channels: 3, background }, limitInputPixels: false });

interface Reading {
  policies?: object;
  env?: NodeJS.ProcessEnv;
  before?: (page: Page) => Promise<unknown>;
}

/** Chen writes these messages, and Lin opens the chat. */
export async function read(written: Written[], { policies = {}, env, before }: Reading = {}) {
  // Filled while `prepare` runs, and read further down to find the cards.
  let ids: MessageId[] = [];
  const prepare = (change: Change) => {
    for (const [key, value] of Object.entries(policies)) {
      // Values are stored as JSON, so the string a becomes "a" with its quotes. A key without a
      // row changes nothing.
      change.run`UPDATE policies SET value = ${JSON.stringify(value)} WHERE key = ${key}`;
    }
    const room = roomOf(TOGETHER, LIN);
    // Posting in the given order keeps ids[i] and cards[i] matched to written[i].
    ids = written.map((write) => post(change, { room, sender: CHEN, content: write(change), session: undefined }));
  };
  const { app, page } = await atSignIn({ env, change: (organisation) => organisation.commit(prepare) });
  await before?.(page);
  await signIn(page, "linxiaoyu");
  await openChat(page, TOGETHER);
  // An attribute selector, because the colon in the id would need escaping after a #.
  const cards = ids.map((id) => page.locator(`[id="markId:${id}"]`));
  // Requires at least one message: with an empty list there is no last card to wait for.
  await cards.at(-1)!.waitFor();
  return { app, page, ids, cards };
}

/**
 * Compares the width of the loaded file, not the width on the screen. It is 0 until the picture
 * has loaded, hence the repeated attempts.
 */
export const shows = (card: Locator, width: number) =>
  eventually(async () =>
    expect(await card.locator("img").evaluate((image: HTMLImageElement) => image.naturalWidth)).toBe(width),
  );
