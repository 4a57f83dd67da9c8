/*
 * Runs the `read` side of `BRIDGE_REQUESTS` against what a page might send, without a host or a
 * handler. One table pairs arguments that can be read with the exact arguments that a handler
 * would get, the other lists arguments that must raise. Together they fix which wrong values are
 * mended, cut or dropped, and which refuse the whole request.
 */
import { expect, it } from "vitest";
import { BRIDGE_REQUESTS, type RequestMember } from "./bridge-requests";

/**
 * Longer than the caps tried below (300, 160 and 80), so each `slice` shows a real cut.
 */
const long = "x".repeat(500);
/**
 * What `notifyScheduled` reads when a page leaves out title, outcome and snippet; its row replaces
 * `taskId` with the cut one.
 */
const scheduled = { runId: "r", taskId: "t", title: "", outcome: "", snippet: "" };

// Each row is the member, what the page sent, and what the handler gets. Trailing `undefined`s are
// written out because `read` gives one entry for each reader.
it.each<[RequestMember, unknown[], unknown[]]>([
  [
    "notifyApprovalGate",
    [{ approvalId: "a", toolName: "t", message: long, urgent: true }],
    [{ approvalId: "a", toolName: "t", message: long.slice(0, 300) }],
  ],
  [
    "notifyCrewline",
    [{ taskId: "t", kind: "inbox", title: long }],
    [expect.objectContaining({ kind: "inbox", title: long.slice(0, 160) })],
  ],
  [
    "notifyCrewline",
    [{ taskId: "t", kind: "comment" }],
    [expect.objectContaining({ kind: "agent_comment", snippet: "" })],
  ],
  ["notifyRun", [{ traceId: long, status: 7 }], [{ traceId: long.slice(0, 80), agentName: "", status: "" }]],
  ["notifyScheduled", [{ runId: "r", taskId: long }], [{ ...scheduled, taskId: long.slice(0, 80) }]],
  ["refreshChannels", [{ slug: "general", dedupe: true }], [{ slug: "general", dedupe: true }]],
  ["refreshChannels", [{ slug: "general", dedupe: "true" }], [undefined]],
  ["refreshChannels", [], [undefined]],
  ["sendMessage", ["general", "hi"], ["general", "hi", undefined, undefined, undefined, undefined]],
  ["sendMessage", ["general", "hi", null, "true", 7], ["general", "hi", null, undefined, undefined, undefined]],
  ["sendWsEvent", ["general", { type: "typing", more: [1] }], ["general", { type: "typing", more: [1] }]],
  ["setActiveChannel", [7], [null]],
  [
    "adminFetch",
    [{ path: "/api", body: new Uint8Array([1]), timeout: null }],
    [{ path: "/api", body: new Uint8Array([1]) }],
  ],
  ["agentLaunchHere", ["a", "--host", { persistSessions: "yes" }], ["a", "--host", undefined]],
  ["codeFsList", ["p", "r"], ["p", "r", undefined]],
  ["mailboxSetToken", [{ clear: true, token: "t" }], [{ clear: true }]],
  ["skarvelViewBounds", [{ x: 1.6, y: "2", width: -3, height: 4 }], [{ x: 2, y: 0, width: 0, height: 4 }]],
  ["wikiViewMount", [{ base: "", route: 7 }], [{ base: "" }]],
])("%s reads %j", (member, given, read) => {
  // `toEqual` passes over keys that are undefined, such as `timeout` or `route`, but it does
  // compare the lengths of arrays.
  expect(BRIDGE_REQUESTS[member].read(given)).toEqual(read);
});

// Sixty nested arrays must raise, while `[1]` in the same field passes above.
it.each<[RequestMember, unknown[]]>([
  ["notifyApprovalGate", [{ approvalId: "a" }]],
  ["notifyCrewline", [{ taskKey: "T-1" }]],
  ["notifyRun", [{ traceId: 7 }]],
  ["notifyRun", [null]],
  ["notifyScheduled", [{ runId: "r", taskId: "a b" }]],
  ["notifyScheduled", [{ taskId: "t" }]],
  ["sendMessage", ["general", { text: "hi" }]],
  ["sendWsEvent", ["general", { text: "hi" }]],
  ["sendWsEvent", ["general", { type: "react", more: JSON.parse("[".repeat(60) + "]".repeat(60)) }]],
  ["setChannelMuted", ["general", 1]],
  ["setDndSchedule", [{ enabled: true, start_time: "22:00", end_time: null, days: "mon" }]],
  ["codeOpenExternal", ["p", "r", "shell"]],
  ["adminFetch", [{ path: "/api", headers: { accept: 1 } }]],
  ["appSecretSet", ["app", "server", { token: "t" }]],
])("%s does not take %j", (member, given) => {
  // Matching on "expected" keeps an accidental TypeError from passing as a refusal.
  expect(() => BRIDGE_REQUESTS[member].read(given)).toThrow("expected");
});
