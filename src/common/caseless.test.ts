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
])("%s is the same name in small and capital letters, however its accents are encoded", (name) => {
  const forms = [
    halfWidth(name),
    name.toLowerCase(),
    name.toUpperCase(),
    name.toLocaleUpperCase("tr"),
    name.normalize("NFD"),
  ];
  expect(forms.map(caseless)).toEqual(forms.map(() => caseless(name)));
});
