/*
 * Lets one client control the screen of another and measures the way there and back. The second
 * client runs on a virtual display, where a small target program switches between red and blue at
 * each button press. A press over the picture in the first client therefore returns as a change of
 * colour, which is read from a pixel. After these rounds the target changes by timer while the
 * processor time of both clients is measured. The virtual display is stopped last, because the
 * second client and the target depend on it.
 */
import { setTimeout as sleep } from "node:timers/promises";
import { promisify } from "node:util";
import x11, { type XTest } from "x11";
import { organisationIn } from "../e2e/app.ts";
import { CHEN, recordOf, TOGETHER } from "../e2e/chatting.ts";
import { open } from "../e2e/childWindows.ts";
import { ask } from "../e2e/engine.ts";
import { startAs } from "../e2e/signIn.ts";
import type { Figure } from "../scripts/bench.ts";
import { startVirtualDisplay } from "../scripts/virtualDisplay.ts";
import type { Point } from "../src/bridge/geometry.ts";
import { coresDuring } from "./parts/cores.ts";
import { pageWith } from "./parts/pages.ts";
import { openScreen } from "./parts/screen.ts";
import { timeFigures } from "./parts/times.ts";

const ROUNDS = 20;
const RESTS_MS = 200;
const FRAME_MS = 1000 / 15;
const WORKS_FOR_MS = 10_000;
const BUTTON_PRESS = 4;

/**
 * The time from pressing a mouse button over the picture of a remote screen until that picture changes, and the
 * processor time on both sides while something moves on the screen.
 */
export default async function remote(): Promise<Figure[]> {
  const display = await startVirtualDisplay();
  const lin = await startAs("linxiaoyu");
  const organisation = organisationIn(lin.app.dataDir);
  const chen = await startAs("chenzhiyuan", { organisation, env: { DISPLAY: display.name } });
  const change = await openTarget(display.name);

  const [currentConversation, { data: currUserInfo }] = await Promise.all([
    recordOf(chen.page, TOGETHER),
    ask(chen.page, "profile/getUser", { userId: CHEN }),
  ]);
  await open(chen.page, "showRemoteCallingWin", { params: { type: 3, currUserInfo, currentConversation } });
  const yes = "text=接 受";
  await (await pageWith(lin.app, yes)).locator(yes).click();
  const picture = "[data-takes-keys]:not(.empty)";
  const middle = await (await pageWith(lin.app, picture)).locator(picture).evaluate((element) => {
    const { left, top, width, height } = element.getBoundingClientRect();
    return { x: Math.round(screenX + left + width / 2), y: Math.round(screenY + top + height / 2) };
  });

  const { colourAt, close } = await openScreen();
  // a place beside the pointer of the remote screen, which is part of the picture
  const beside = { x: middle.x + 60, y: middle.y + 60 };
  // Only the red part is compared, with a wide margin for shades that differ in the picture:
  // 0xe01010 gives 0xe00000 and counts as red, while 0x0000ff gives 0.
  const isRed = async () => ((await colourAt(beside)) & 0xff0000) > 0x800000;
  const press = await holdButtonAt(middle);
  const times: number[] = [];
  for (let round = 0; round <= ROUNDS; round++) {
    await sleep(RESTS_MS);
    // Each press reverses the colour, so a round waits for a difference from the colour before it
    // and not for a fixed one.
    const before = await isRed();
    const start = performance.now();
    press(true);
    while ((await isRed()) === before) await sleep(1);
    times.push(performance.now() - start);
    // The target reacts to presses only, so the release does not change the colour a second time.
    press(false);
  }
  close();

  // A change every 66.7 ms makes about 150 changes in the ten seconds.
  const changing = setInterval(change, FRAME_MS);
  // The results follow the order of the clients: lin controls, chen is controlled.
  const [controls = 0, isControlled = 0] = await coresDuring([lin.app, chen.app], WORKS_FOR_MS);
  clearInterval(changing);
  await chen.app.quit();
  await lin.app.quit();
  await display.stop();
  return [
    ...timeFigures(times),
    { figure: "controls", value: controls, unit: "x" },
    { figure: "is-controlled", value: isControlled, unit: "x" },
  ];
}

/** Moves the display's pointer there and returns a function that presses or releases its left button. */
async function holdButtonAt({ x, y }: Point): Promise<(isDown: boolean) => void> {
  const { client } = await promisify(x11.createClient)({});
  const mouse = await new Promise<XTest>((resolve, reject) => {
    client.require("xtest", (error, found) => (error ? reject(error) : resolve(found)));
  });
  mouse.FakeInput(mouse.MotionNotify, 0, 0, 0, x, y);
  return (isDown) => mouse.FakeInput(isDown ? mouse.ButtonPress : mouse.ButtonRelease, 1, 0, 0, 0, 0);
}

/** Starts another program that changes its colour at each click. The returned function changes it too. */
async function openTarget(display: string): Promise<() => void> {
  const { client, screen } = await promisify(x11.createClient)({ display });
  const { root, pixel_width: width, pixel_height: height } = screen[0]!;
  const windows = [0xff0000, 0x0000ff].map((backgroundPixel) => {
    const id = client.AllocID();
    // The windows cover the middle half of each side, so a press at the centre of the screen hits
    // them. On a width of 1600 they reach from 400 to 1200.
    const place = [width / 4, height / 4, width / 2, height / 2] as const;
    client.CreateWindow(id, root, ...place, 0, 0, 0, 0, { backgroundPixel, eventMask: 4, overrideRedirect: 1 });
    client.MapWindow(id);
    return id;
  });
  // The blue window was created last and lies on top, so the first change raises the red one.
  let shown = 1;
  const change = () => {
    shown = 1 - shown;
    client.RaiseWindow(windows[shown]!);
  };
  client.on("event", ({ type }) => type === BUTTON_PRESS && change());
  return change;
}
