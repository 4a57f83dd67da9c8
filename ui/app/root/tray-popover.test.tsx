/*
 * Plays the host for the popover: it changes the host's answers, sends a focus event as opening
 * the window does, and looks at what is drawn. The first part covers counting and clicking, the
 * last one a change to somebody who has no channels.
 */
import type { ChannelListEntry, UnreadCounts } from "@shared/bridge";
import { act, render, screen } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { expect, it, vi } from "vitest";
import { installFakeHost } from "../../core/session/testing/fake-host";
import { TrayPopover } from "./tray-popover";

it("shows whoever is signed in now their channels, each time it is opened", async () => {
  // The fake host reads these variables at each call, so assigning them changes its next answer.
  let channels: ChannelListEntry[] = [];
  let unread: UnreadCounts = {};
  const navigateToChannel = vi.fn(async () => ({ ok: true }) as const);
  const closePopover = vi.fn(async () => ({ ok: true }) as const);
  const host = installFakeHost({
    closePopover,
    getChannels: async () => channels,
    getUnreadCounts: async () => unread,
    navigateToChannel,
  });
  // The asynchronous act lets the answers arrive and be drawn before the test goes on.
  const open = () => act(async () => void window.dispatchEvent(new Event("focus")));
  render(<TrayPopover />);
  expect(await screen.findByText("No channels")).toBeTruthy();

  channels = [{ id: "1", slug: "general", name: "General", description: "All of us" }];
  unread = { general: 149 };
  await open();
  act(() => {
    host.push("onChannelEvent", { type: "message", slug: "general" });
    host.push("onChannelEvent", { type: "typing", slug: "general" });
    host.push("onChannelEvent", { type: "message", slug: "created-later" });
  });
  // 149 and two messages make 151; typing doesn't count. The message for created-later has no row
  // but is in the total, while General's row, at 150, stops at 99+.
  expect(screen.getByLabelText("151 unread").textContent).toBe("151");
  const row = screen.getByRole("button", { name: /General/ });
  expect(row.textContent).toContain("99+");
  await userEvent.click(row);
  expect(navigateToChannel).toHaveBeenCalledWith("general");
  await userEvent.keyboard("{Escape}");
  expect(closePopover).toHaveBeenCalledOnce();

  [channels, unread] = [[], {}];
  await open();
  expect(screen.getByText("No channels")).toBeTruthy();
  expect(screen.queryByLabelText(/unread/)).toBeNull();
});
