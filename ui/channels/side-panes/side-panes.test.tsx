/*
 * Tests when a pane splits the row or replaces the messages, how the pane stack opens and closes,
 * and which Escape presses close a pane. The stack hook listens on the document, so `press` sends
 * real key events that bubble up from an element.
 */
import { isPaneEscape } from "@core";
import { act, renderHook } from "@testing-library/react";
import { describe, expect, it } from "vitest";
import { channelPaneLayout, type SidePaneEntry, sidePaneKey } from "./side-pane";
import { useSidePaneStack } from "./use-side-pane-stack";

const MEMBERS: SidePaneEntry = { kind: "members" };
const SEARCH: SidePaneEntry = { kind: "search", query: "frost", all: false };

/**
 * Returns the event so that a test can ask isPaneEscape about the very press that closed the pane.
 */
function press(target: Element, init: KeyboardEventInit = {}) {
  const event = new KeyboardEvent("keydown", { key: "Escape", bubbles: true, cancelable: true, ...init });
  act(() => void target.dispatchEvent(event));
  return event;
}

// 0 is a row without a layout yet and counts as wide; 930 is the first width that fits both.
it.each([
  [0, "split"],
  [929, "replace"],
  [930, "split"],
])("a row of %i px shows a pane by %s", (width, mode) => {
  expect(channelPaneLayout(width)).toBe(mode);
});

describe("the open panes", () => {
  it("are one at a time in the new look, and one of each kind in the classic look", () => {
    const fresh = renderHook(() => useSidePaneStack(true)).result;
    const classic = renderHook(() => useSidePaneStack(false)).result;
    for (const { current } of [fresh, classic]) act(() => current.open(MEMBERS));
    for (const { current } of [fresh, classic]) act(() => current.open(SEARCH));
    expect(fresh.current.stack).toEqual([SEARCH]);
    expect(classic.current.stack).toEqual([MEMBERS, SEARCH]);
    // "members" lies beneath the search, and toggling it takes it out without touching the top.
    act(() => classic.current.toggle(MEMBERS));
    expect(sidePaneKey(classic.current.top)).toBe("search");
  });

  it("close with Escape, unless it belongs to what the user is typing in or to a menu", () => {
    const { result } = renderHook(() => useSidePaneStack(true));
    document.body.innerHTML = `<p id="text"></p><input id="field"><div id="menu"></div>`;
    const find = (id: string) => document.getElementById(id) ?? document.body;
    act(() => result.current.open(MEMBERS));
    press(find("field"));
    press(find("text"), { isComposing: true });
    // The role is set only now, so that the two presses before are refused for the input field and
    // for composing alone.
    find("menu").setAttribute("role", "menu");
    press(find("text"));
    expect(result.current.has("members")).toBe(true);
    find("menu").remove();
    expect(isPaneEscape(press(find("text")))).toBe(true);
    expect(result.current.has("members")).toBe(false);
  });
});
