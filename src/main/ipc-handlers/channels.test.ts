import { expect, it } from "vitest";
import { messageFrame } from "./channels";

const longest = "k".repeat(128);

it.each<[Parameters<typeof messageFrame>, string]>([
  [["hi"], '{"type":"message","content":"hi"}'],
  [["hi", null], '{"type":"message","content":"hi","parentId":null}'],
  [["hi", null, true], '{"type":"message","content":"hi","parentId":null}'],
  [["hi", "m1", true], '{"type":"message","content":"hi","parentId":"m1","alsoSendToChannel":true}'],
  [["hi", undefined, false, longest], `{"type":"message","content":"hi","clientRequestId":"${longest}"}`],
  [["hi", undefined, false, `${longest}k`], '{"type":"message","content":"hi"}'],
  [["hi", undefined, false, "a b"], '{"type":"message","content":"hi"}'],
])("a message of %j leaves as %s", (message, frame) => {
  expect(JSON.stringify(messageFrame(...message))).toBe(frame);
});
