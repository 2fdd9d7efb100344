import { expect, test } from "vitest";
import { caseless, halfWidth } from "./caseless.ts";

test.each([
  "Özlem Ångström",
  "Отчёт Ежедневный",
  "Νίκος Παπαδόπουλος",
  "İstanbul Işık",
  "ＡＩ小组",
  "Weißstraße",
  "会议 Kernel 5.10",
  "（３０５会议室），ｌｉｎ",
])("%s is the same name in small letters and in capitals, however its accents are written", (name) => {
  const forms = [
    halfWidth(name),
    name.toLowerCase(),
    name.toUpperCase(),
    name.toLocaleUpperCase("tr"),
    name.normalize("NFD"),
  ];
  expect(forms.map(caseless)).toEqual(forms.map(() => caseless(name)));
});
