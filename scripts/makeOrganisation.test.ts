import { afterAll, expect, test } from "vitest";
import type { UserId } from "../src/bridge/ids.ts";
import { openOrganisation } from "../src/engine/data/organisation.ts";
import { createOrganisation } from "../src/engine/testing/client.ts";
import { addCrowd } from "./makeOrganisation.ts";

const organisation = createOrganisation();

afterAll(() => organisation.close());

test("1,001 people of a generated organisation come in three requests, in the requested order", async () => {
  const file = openOrganisation(organisation.file);
  await addCrowd(file, 5000);
  const people = file.rows<{ id: UserId }>`SELECT id FROM people ORDER BY name, id LIMIT 1001`.map(({ id }) => id);
  file.close();
  const client = await organisation.signedIn("linxiaoyu");

  const parts = [people.slice(0, 500), ["0" as UserId, ...people.slice(500, 999)], people.slice(999)];
  const answers = await Promise.all(parts.map((userIds) => client.ask("profile/getUserList", { userIds })));

  expect(answers.flatMap(({ data }) => data.users.map(({ userId }) => userId))).toEqual(people);
});
