/*
 * Follows one browser through its whole life in a single test: opened by a chat, watched, steered
 * after an approval, handed back and stopped. The steps build on each other, above all through the
 * epoch, which rises by one with each change of control.
 */
import { once } from "node:events";
import { expect, test } from "vitest";
import { WebSocket } from "ws";
import { openSample, signIn, userMessage } from "../test-client";
import { shopPages } from "./shop-pages";

test("an agent's browser is seen by its own person, who steers it with leave and gives it back", async () => {
  const engine = await openSample();
  const [jonas, ines] = [await signIn(engine, "Jonas"), await signIn(engine, "Ines")];
  const conversationId = "conv_0123456789abcdef0123456789abcdef";
  const lease = async (who = jonas) =>
    (await who.get(`/api/user/computer/lease?conversation_id=${conversationId}`)).body.lease;
  expect(await lease()).toBeNull();
  await jonas.chat("porter", { conversationId, messages: [userMessage("q", "look at the shop")] });
  const { id, epoch } = await lease();
  // To anybody but its person the browser does not seem to exist: no lease here, and 404 on
  // stopping it.
  expect(await lease(ines)).toBeNull();
  const path = `/api/user/computer/leases/${id}`;
  expect((await ines.send("POST", `${path}/stop`, {})).status).toBe(404);

  const view = async () => {
    const { ticket } = (await jonas.send("POST", `${path}/view-ticket`)).body;
    return `${engine.url.replace("http", "ws")}/api/computer/view/${id}?ticket=${ticket}`;
  };
  // Kept to be used twice: the ticket in it opens one socket, and the second attempt below is
  // refused with 401.
  const address = await view();
  const socket = new WebSocket(address);
  const frames: Record<string, unknown>[] = [];
  const pictures: Buffer[] = [];
  socket.on("message", (data: Buffer, isBinary) =>
    isBinary ? pictures.push(data) : frames.push(JSON.parse(String(data))),
  );
  // The picture is sent after the hello, so once it is here the frames are complete.
  await expect.poll(() => pictures.length).toBe(1);
  expect(frames).toEqual([{ t: "hello", owner: "agent", epoch }]);
  // Eight bytes of time come first; the JPEG's opening marker follows at offset 8.
  expect(pictures[0]?.readUInt16BE(8)).toBe(0xffd8);
  const [refused] = await once(new WebSocket(address), "error");
  expect(String(refused)).toContain("401");

  const press = (at: number) =>
    socket.send(JSON.stringify({ t: "mouse", type: "mousePressed", x: 100, y: 300, epoch: at }));
  // The agent still has control, so even the right epoch is refused.
  press(epoch);
  await expect.poll(() => frames.at(-1)).toMatchObject({ t: "rejected", why: "control-off" });

  const { approval } = (await jonas.send("POST", `${path}/take-control`, {})).body;
  expect(approval).toMatchObject({ approval_required: true, tool_name: "browser_take_control" });
  expect((await jonas.send("POST", `/api/admin/approvals/${approval.approval_id}/approve`, {})).status).toBe(200);
  await expect.poll(() => frames.at(-1)).toEqual({ t: "state", owner: "human", epoch: epoch + 1 });
  // The person steers now, but this press carries the epoch from before the change.
  press(epoch);
  await expect.poll(() => frames.at(-1)).toMatchObject({ t: "rejected", why: "stale-epoch" });
  press(epoch + 1);
  // The accepted press hits the shelf's button, and turning the page sends the second picture.
  await expect.poll(() => pictures.length).toBe(2);

  // This viewer takes the place of the first and then stops reading, so pictures pile up on the
  // engine's side.
  const idle = new WebSocket(await view());
  await once(idle, "open");
  idle.pause();
  // Both pages' buttons in turn, so that presses keep hitting as the page flips, each hit adding a
  // picture.
  const buttons = [...Array(1500)].flatMap(() => Object.values(shopPages).map(({ button }) => button));
  for (const { left: x, top: y } of buttons)
    idle.send(JSON.stringify({ t: "mouse", type: "mousePressed", x, y, epoch: epoch + 1 }));
  await expect.poll(() => idle.bufferedAmount).toBe(0);
  // A paused socket does not notice its own end, so it has to read again before the close can
  // arrive.
  setTimeout(() => idle.resume(), 1000);
  // 1006 means that the connection broke off without a closing frame.
  expect((await once(idle, "close"))[0], "whoever never reads is sent away").toBe(1006);

  await jonas.send("POST", `${path}/hand-back`, {});
  // Two above the start: one for taking control, one for giving it back.
  expect(await lease()).toMatchObject({ control: "agent", epoch: epoch + 2 });
  const wish = async () => (await jonas.send("POST", `${path}/take-control`, {})).body.approval.approval_id as string;
  // The second wish cancels the first, and the stop below cancels the second.
  const wishes = [await wish(), await wish()];
  const last = new WebSocket(await view());
  await once(last, "open");
  const closed = once(last, "close");
  await jonas.send("POST", `${path}/stop`, {});
  for (const id of wishes)
    expect((await jonas.get(`/api/admin/approvals/${id}`)).body).toMatchObject({ approval: { status: "cancelled" } });
  expect((await closed)[0]).toBe(1000);
  // An ended browser can still be looked up for a short while, so that the pages learn why it
  // ended.
  expect(await lease()).toMatchObject({ status: "ended", end_reason: "user_stop" });
  expect((await jonas.send("POST", `${path}/stop`, {})).status).toBe(404);
});
