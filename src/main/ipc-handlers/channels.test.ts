import { expect, it } from "vitest";
import { messageFrame, resyncOptions } from "./channels";

const longest = "k".repeat(128);

it.each([
  [["hi"], '{"type":"message","content":"hi"}'],
  [["hi", null], '{"type":"message","content":"hi","parentId":null}'],
  [["hi", null, true], '{"type":"message","content":"hi","parentId":null}'],
  [["hi", "m1", "true"], '{"type":"message","content":"hi","parentId":"m1"}'],
  [["hi", "m1", true], '{"type":"message","content":"hi","parentId":"m1","alsoSendToChannel":true}'],
  [["hi", undefined, false, longest], `{"type":"message","content":"hi","clientRequestId":"${longest}"}`],
  [["hi", undefined, false, `${longest}k`], '{"type":"message","content":"hi"}'],
  [["hi", undefined, false, "a b"], '{"type":"message","content":"hi"}'],
] as const)("a message of %j leaves as %s", ([content, ...rest], frame) => {
  expect(JSON.stringify(messageFrame(content, ...rest))).toBe(frame);
});

it.each([
  [{ slug: "general", dedupe: true }, { slug: "general" }],
  [{ slug: "general", dedupe: "true" }, { force: true }],
  [{ dedupe: true }, { force: true }],
  [undefined, { force: true }],
])("a refresh with %j asks the pool with %j", (options, asked) => {
  expect(resyncOptions(options)).toEqual(asked);
});
