/*
 * Covers how a repeated request gets the same key: the fingerprint that names the action, the
 * store that holds a key per fingerprint, and the fetch wrapper that sends the key and frees it
 * once the outcome is settled. Clock, size limit and transport are passed in, so no test waits or
 * reaches a network.
 */
import { describe, expect, it, vi } from "vitest";
import { createIdempotentFetch } from "./idempotent-fetch";
import { requestFingerprint } from "./request-fingerprint";
import { createRequestKeyStore, newClientRequestId } from "./request-keys";

const TURN = { conversationId: "c1", messages: [{ id: "m1" }, { id: "m2" }] };

describe("requestFingerprint", () => {
  // The first two rows differ in method case, host and query, yet must give one fingerprint. An id
  // that is no string, or a longer path such as `/goal`, gives null.
  it.each([
    ["post", "/api/chat/ossen?x=1", TURN, "chat.send|ossen|c1||m2"],
    ["POST", "https://engine.example/api/chat/ossen", TURN, "chat.send|ossen|c1||m2"],
    [
      "POST",
      "/api/chat/ossen",
      { id: "c2", trigger: "regenerate-message", messageId: "m9", messages: [{ id: "m2" }] },
      "chat.regenerate|ossen|c2|m9|m2",
    ],
    ["POST", "/api/chat/ossen", { messages: [] }, null],
    ["POST", "/api/chat/ossen", { messages: [{ id: 7 }] }, null],
    ["POST", "/api/chat/ossen/goal", TURN, null],
    ["POST", "/api/admin/approvals/a1/reject", {}, "approval.decide|/api/admin/approvals/a1/reject|{}"],
    ["GET", "/api/chat/ossen", TURN, null],
    [undefined, "/api/chat/ossen", TURN, null],
  ])("%s %s", (method, url, body, expected) => {
    expect(requestFingerprint(method, url, JSON.stringify(body))).toBe(expected);
  });
});

describe("createRequestKeyStore", () => {
  it("keeps a key for ten minutes from when it was made", () => {
    let now = 0;
    const store = createRequestKeyStore({ now: () => now });
    const key = store.acquire("a");
    now = 600_000;
    expect(store.acquire("a")).toBe(key);
    // At exactly 600000 ms the key still holds, and one more is too late: handing a key out again
    // does not renew its time.
    now += 1;
    expect(store.acquire("a")).not.toBe(key);
  });

  it("forgets the oldest beyond its size", () => {
    const store = createRequestKeyStore({ max: 2 });
    // With room for two, adding c drops a. Asking for c first matters, since asking for a makes a
    // new entry and pushes out b.
    const [a, , c] = ["a", "b", "c"].map((name) => store.acquire(name));
    expect(store.size()).toBe(2);
    expect(store.acquire("c")).toBe(c);
    expect(store.acquire("a")).not.toBe(a);
  });

  it("makes keys without the platform's generator", () => {
    // Without `randomUUID` the key is built from the time and random digits, which must still
    // differ within one millisecond.
    vi.stubGlobal("crypto", {});
    const made = Array.from({ length: 50 }, newClientRequestId);
    vi.unstubAllGlobals();
    expect(new Set(made).size).toBe(50);
    expect(made.every((key) => /^qor\.[\w.-]{1,124}$/.test(key))).toBe(true);
  });
});

describe("createIdempotentFetch", () => {
  const turn = { method: "POST", body: JSON.stringify(TURN) };
  const keyOf = (init?: RequestInit) => new Headers(init?.headers).get("X-Client-Request-Id");

  it("hands a reply on while it still streams, and frees the key", async () => {
    const store = createRequestKeyStore();
    // This stream never closes, so a wrapper that read the whole body before returning would hang
    // the test.
    const endless = new ReadableStream({ start: (stream) => stream.enqueue(new TextEncoder().encode("data: 1\n\n")) });
    const send = createIdempotentFetch(async () => new Response(endless), { store });
    const response = await send("/api/chat/ossen", turn);
    expect(store.size()).toBe(0);
    const { value } = await response.body!.getReader().read();
    expect(new TextDecoder().decode(value)).toBe("data: 1\n\n");
  });

  // Only an abort that counts as giving up frees the key. After any other failure the action may
  // have been applied, so the second try must carry the same key.
  it.each([
    ["AbortError", true, false],
    ["AbortError", false, true],
    ["TypeError", true, true],
  ])("after %s, an abort giving up: %s, the key stays: %s", async (name, releaseOnAbort, stays) => {
    const sent: (string | null)[] = [];
    const failing = async (_: unknown, init?: RequestInit): Promise<Response> => {
      sent.push(keyOf(init));
      throw Object.assign(new Error(), { name });
    };
    const send = createIdempotentFetch(failing, { store: createRequestKeyStore(), releaseOnAbort });
    await send("/api/chat/ossen", turn).catch(() => {});
    await send("/api/chat/ossen", turn).catch(() => {});
    expect(sent[0] === sent[1]).toBe(stays);
  });

  it("tells a turn that the engine knew already from a new one", async () => {
    // Both answers have the same body and status 200; the replay header alone turns the first into
    // a 409.
    const replayed = (init: ResponseInit) => Response.json({ deduplicated: true, originalStatus: 200 }, init);
    const send = (response: Response) => createIdempotentFetch(async () => response)("/api/chat/ossen", turn);
    const known = await send(replayed({ headers: { "Idempotent-Replayed": "true" } }));
    expect([known.status, await known.json()]).toEqual([409, { error: "already_delivered" }]);
    expect((await send(replayed({}))).status).toBe(200);
  });
});
