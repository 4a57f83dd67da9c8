/*
 * Registers the table of awaited modules beside one real handler, then asks as the main window and
 * as a popover. The main window must get the tool's own answer, and the popover the refusal.
 */
import { expect, it } from "vitest";
import { RequestRegistry } from "../../shell/requests";
import { TestDesktop, type TestWindow } from "../../shell/test-desktop";
import { registerAwaitedModules } from "./awaited-modules";

const desk = new TestDesktop();
const main = desk.open();
const popover = desk.open({ kind: "popover" });
desk.close();

const requests = new RequestRegistry();
// Must stand before registerAwaitedModules, which reads the taken channels once, when it is
// called.
requests.handle("qor:computer-view-open", () => "the real viewer");
registerAwaitedModules(requests, () => main);
const ask = (channel: string, window: TestWindow) => requests.answer({ page: window.page, window }, channel, []);

const strange = { ok: false, error: "unauthorized sender" };
it.each([["qor:n8n-chat-show", { ok: false, error: "The chat beside n8n is not part of this version yet." }, strange]])(
  "%s answers the main window %j and any other page %j",
  async (channel, toMain, toOthers) => {
    expect(await ask(channel, main)).toEqual(toMain);
    expect(await ask(channel, popover)).toEqual(toOthers);
  },
);

it("leaves a channel to the module that has it", async () => {
  expect(await ask("qor:computer-view-open", main)).toBe("the real viewer");
});
