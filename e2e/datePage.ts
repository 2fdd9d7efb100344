/** The page for datePicker.test.ts: date pickers of every kind, with the values that they have reported. */
import { createApp, h, type Ref, ref } from "vue";
import type { Moment } from "../src/renderer/components/datePicker/calendar.ts";
import DatePicker from "../src/renderer/components/datePicker/DatePicker.vue";
import { DateFormat } from "../src/renderer/lib/times.ts";
import "../src/renderer/styles/tokens.css";
import "../src/renderer/styles/base.css";

type Value = Moment | readonly Moment[];

const told: string[] = [];
declare global {
  /** `renew` gives the range anew, and the single day another value. */
  var datePage: { told: string[]; renew: () => void };
}

const textOf = (value: unknown): string =>
  value instanceof Date
    ? DateFormat(value, "yyyy-M-d hh:mm:ss")
    : Array.isArray(value)
      ? value.map(textOf).join("+")
      : `${value}`;
const tell =
  (name: string) =>
  (...said: unknown[]) =>
    void told.push([name, ...said.map(textOf)].join(" "));

function picker(name: string, value: Ref<Value>, given: InstanceType<typeof DatePicker>["$props"] = {}) {
  return h(DatePicker, {
    placeholder: name,
    value: value.value,
    "onUpdate:value": (next: Value | undefined) => {
      value.value = next ?? "";
    },
    onInput: tell("input"),
    onClear: tell("clear"),
    onConfirm: tell("confirm"),
    onCancel: tell("cancel"),
    onIsShow: tell("isShow"),
    onNextMonthOnclick: tell("next"),
    onPrevMonthOnclick: tell("prev"),
    ...given,
  });
}

const day = ref<Value>(new Date(2024, 11, 30, 9, 15));
const range = ref<Value>([new Date(2026, 2, 5), new Date(2026, 2, 8)]);
const empty = ref<Value>([]);
const time = ref<Value>(new Date(2026, 0, 31, 10, 20, 30));
const month = ref<Value>(new Date(2026, 4, 20));
const few = ref<Value>(new Date(2026, 1, 3));
const popup = ref<InstanceType<typeof DatePicker>>();

globalThis.datePage = {
  told,
  renew() {
    day.value = new Date(2025, 6, 1);
    range.value = (range.value as Date[]).map((date) => new Date(date));
  },
};

createApp(() => [
  picker("day", day, { clearable: true }),
  picker("range", range, { clearable: true }),
  picker("empty", empty),
  picker("time", time, { format: "YYYY-MM-DD HH:mm:ss", showButtons: true }),
  picker("month", month, { format: "MMMM YYYY" }),
  picker("off", day, { disabled: true }),
  h("button", { onClick: () => popup.value?.showDatePopover() }, "open"),
  h("button", { onClick: tell("other") }, "other"),
  picker("few", few, {
    ref: popup,
    type: "popo",
    disableClickYears: true,
    disableClickMonth: true,
    disabledDate: (date: Date, format: string) => format !== "YYYYMMDD" || ![3, 10].includes(date.getDate()),
  } as object),
]).mount(document.body);
