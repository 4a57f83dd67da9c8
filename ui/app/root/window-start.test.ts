import { describe, expect, it, vi } from "vitest";
import { installFakeHost } from "../../core/session/testing/fake-host";
import { moveMessageAnchorToPending } from "./message-anchor";
import { windowKindOf } from "./window-kind";

it.each([
  ["#popover", "popover"],
  ["#/popover", "popover"],
  ["#popover?x=1", "main"],
  ["#/popover/x", "main"],
  ["#n8n-chat-widget", "n8n-chat-widget"],
  ["#/skarvel-chat-widget", "skarvel-chat-widget"],
  ["", "main"],
])("the fragment %s makes a window: %s", (fragment, kind) => {
  expect(windowKindOf(fragment)).toBe(kind);
});

describe("a window that starts at a message", () => {
  it("leaves it to the shell, with the thread that waits", () => {
    sessionStorage.setItem("qor:pendingThread", "t1");
    window.location.hash = "#general/m_123";
    expect(moveMessageAnchorToPending()).toBe(true);
    expect({ ...sessionStorage }).toEqual({
      "qor:pendingChannel": "general",
      "qor:pendingMessage": "m_123",
      "qor:pendingThread": "t1",
    });
    expect(window.location.hash).toBe("#/chat");
    expect(moveMessageAnchorToPending()).toBe(false);
  });
});

it("asks who is signed in before the screens' modules are evaluated", async () => {
  const order: string[] = [];
  const getAuth = async () => {
    order.push("host");
    return null;
  };
  installFakeHost({ getAuth });
  vi.doMock("./window-tree", () => {
    order.push("screens");
    return { WindowTree: () => null };
  });
  document.body.innerHTML = '<div id="root"></div>';
  await import("../main");
  expect(order).toEqual(["host", "screens"]);
});
