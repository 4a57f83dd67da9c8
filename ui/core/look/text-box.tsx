import { type ComponentProps, useImperativeHandle, useLayoutEffect, useRef } from "react";
import { holdsUpWindow, withoutManyUnseen, wrappingEffort } from "../text-guards";
import { showToast } from "./toast";
import { typeText } from "./type-text";

/** A fifth of a second. */
const MAX_EFFORT = 5000 ** 2;

/** Whoever writes in a box waits with each key for its lines. One without them scrolls sideways. */
const wrapFor = (text: string) => (wrappingEffort(text) > MAX_EFFORT || holdsUpWindow(text, true) ? "off" : "soft");

/** For every box, also of one line. */
export function withLightText<Props extends Pick<ComponentProps<"input">, "value">>(props: Props) {
  const value = typeof props.value === "string" ? withoutManyUnseen(props.value) : props.value;
  return { ...props, value, "data-veiled": holdsUpWindow(String(value ?? "")) || undefined };
}

const isBox = (target: EventTarget | null): target is HTMLTextAreaElement | HTMLInputElement =>
  target instanceof HTMLTextAreaElement || target instanceof HTMLInputElement;

/** The browser leaves out the end of what doesn't fit, without a word. */
function tellCut(box: HTMLTextAreaElement | HTMLInputElement, text: string): void {
  const { maxLength, value, selectionStart, selectionEnd } = box;
  // An address tells no selection: all of it may be.
  const replaced = selectionStart === null ? value.length : (selectionEnd ?? 0) - selectionStart;
  if (maxLength < 0 || value.length - replaced + text.length <= maxLength) return;
  const most = maxLength.toLocaleString("en");
  showToast(`Only ${most} characters fit here. The end of your text was left out.`, { tone: "danger" });
}

/** Boxes into which a costly text may come back with "Undo". */
const hadCostlyText = new WeakSet<EventTarget>();

// What is pasted, dropped or brought back is laid out before the page hears that it has come.
if (typeof document !== "undefined") {
  const beforeInput = (event: InputEvent) => {
    const { target, data, inputType } = event;
    if (!isBox(target)) return;
    if (inputType === "insertFromPaste" || inputType === "insertFromDrop") tellCut(target, data ?? "");
    const lighter = withoutManyUnseen(data ?? "");
    if (lighter !== (data ?? "")) {
      event.preventDefault();
      // Unlike a change of the value, it can be undone.
      typeText(lighter);
      return;
    }
    if (holdsUpWindow(data ?? "")) target.dataset["veiled"] = "true";
    if (target instanceof HTMLInputElement) return;
    if (target.wrap === "off") hadCostlyText.add(target);
    if (inputType.startsWith("history") ? !hadCostlyText.has(target) : wrapFor(data ?? "") === "soft") return;
    hadCostlyText.add(target);
    target.wrap = "off";
  };
  const input = ({ target }: Event) => {
    if (isBox(target) && target.dataset["veiled"] && !holdsUpWindow(target.value)) delete target.dataset["veiled"];
    if (target instanceof HTMLTextAreaElement && hadCostlyText.has(target)) target.wrap = wrapFor(target.value);
  };
  document.addEventListener("beforeinput", beforeInput, true);
  document.addEventListener("input", input, true);
}

/** What every box for several lines is made of, whatever it looks like. */
export function TextBox({ ref, ...props }: ComponentProps<"textarea">) {
  const light = withLightText(props);
  const box = useRef<HTMLTextAreaElement>(null);
  useImperativeHandle(ref, () => box.current as HTMLTextAreaElement, []);
  // Who gets the keyboard with a text that is there already writes on, not before it.
  useLayoutEffect(() => {
    const area = box.current;
    const hasKeys = area === document.activeElement || area?.matches("[data-autofocus]");
    if (area && hasKeys) area.setSelectionRange(area.value.length, area.value.length);
  }, []);
  return <textarea ref={box} wrap={wrapFor(String(light.value ?? ""))} {...light} />;
}
