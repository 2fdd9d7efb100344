/*
 * Runs the map commands against a small local web server that stands in for the map service. The
 * server notes each requested path in `asked`, which shows whether a picture was fetched or came
 * from the cache. The steps build on each other: no service first, then the local one, then one on
 * another host.
 */
import { createServer, type Server } from "node:http";
import { afterAll, beforeAll, expect, test } from "vitest";
import { openOrganisation } from "../data/organisation.ts";
import { createOrganisation } from "../testing/client.ts";

const organisation = createOrganisation();
let service: Server;
let asked: string[] = [];

beforeAll(async () => {
  service = createServer(({ url = "" }, answer) => {
    asked.push(url);
    // If the redirect were followed, "/2/0/0" would answer with a picture and also appear in
    // `asked`.
    if (url === "/2/1/1") answer.writeHead(302, { Location: "/2/0/0" }).end();
    else answer.writeHead(200, { "Content-Type": url === "/2/1/0" ? "text/html" : "image/png" }).end(url);
  });
  // Port 0 lets the system choose a free port, so the address can be built only after this.
  await new Promise<void>((resolve) => service.listen(0, "127.0.0.1", resolve));
});

afterAll(async () => {
  service.close();
  await organisation.close();
});

function setService(address: string) {
  const shared = openOrganisation(organisation.file);
  shared.commit(
    (change) => change.run`
    UPDATE policies SET value = ${JSON.stringify(address)} WHERE key = 'mapPictures'`,
  );
  shared.close();
}

test("map pictures come from the organisation's service only, once, and other files are refused", async () => {
  const lin = await organisation.client("lin");
  await lin.signIn("linxiaoyu");
  const picture = (zoom: number, x: number, y: number) => lin.ask("setting/getMapPicture", { zoom, x, y });
  expect((await lin.ask("setting/hasMaps", undefined)).data.hasMaps).toBe(false);
  expect(await picture(2, 0, 0)).toMatchObject({ code: 1 });

  const { port } = service.address() as { port: number };
  setService(`http://127.0.0.1:${port}/{zoom}/{x}/{y}`);
  expect((await lin.ask("setting/hasMaps", undefined)).data.hasMaps).toBe(true);
  // Two requests for one picture, but the service sees one: the second is answered from the file.
  for (const _ of ["fetched", "kept"]) expect((await picture(2, 3, 1)).data.path).toMatch(/\.png$/);
  expect(asked).toEqual(["/2/3/1"]);
  asked = [];
  // Outside of the map, not a picture, and redirected.
  for (const [x, y] of [
    [4, 0],
    [0.5, 0],
    [1, 0],
    [1, 1],
  ] as const)
    expect(await picture(2, x, y)).toMatchObject({ code: 1 });
  // The first two never reached the service: at zoom 2, x must be a whole number from 0 to 3.
  expect(asked).toEqual(["/2/1/0", "/2/1/1"]);

  // Plain http is accepted for this machine only, so this is refused before anything is fetched.
  setService("http://maps.example/{zoom}/{x}/{y}");
  expect(await picture(2, 0, 0)).toMatchObject({ code: 1 });
});
