/*
 * Checks the message list around a given message through the HTTP routes of a test engine, and
 * calls excerpt directly for its wording and its speed on hostile-looking texts.
 */
import { expect, test } from "vitest";
import { workedMs } from "../../src/shared/worked-ms";
import { openEngine, signIn } from "../test-client";
import { excerpt } from "./messages";

test("gives what surrounds a message, however old, with what the reader has made of it", async () => {
  const people = [{ name: "Ada", email: "ada@test.example", password: "correct horse" }];
  const engine = await openEngine({ extra: { people, channels: [{ name: "lab", messages: 30 }] } });
  const ada = await signIn(engine, "Ada");
  const list = async (query: string) => (await ada.get(`/api/channels/lab/messages?${query}`)).body.messages;
  // The list runs oldest first, so index 6 is the seventh message, far from the newest page of
  // four.
  const target = (await list("limit=30"))[6];
  await ada.post(`/api/channels/lab/messages/${target.id}/bookmark`);
  const around: { content: string; is_bookmarked: boolean }[] = await list(`limit=4&around=${target.id}`);
  expect(around.map(({ content, is_bookmarked }) => [parseInt(content.slice(8), 10), is_bookmarked])).toEqual([
    [5, false],
    [6, false],
    [7, true],
    [8, false],
  ]);
  expect((await ada.get("/api/channels/lab/messages?around=unknown")).status).toBe(404);
});

// In the last case only the closed block goes: the text is split at its end mark, and what follows
// the last mark is kept uncut.
test.each([
  ["**Frost** at `02:00`, see [the map](https://maps.example/a_(b)).", "Frost at 02:00, see the map."],
  ["Look: [attachment:att_1]\n- one\n- two", "Look: one two"],
  ["| a | b |\n|---|:-:|\n| 1 | 2 |", "a b 1 2"],
  ['Before [block:form]{"a": 1}[/block] after [block:open', "Before after [block:open"],
])("a message becomes one plain line: %s", (content, line) => {
  expect(excerpt(content)).toBe(line);
});

test.each(["[", "[block:x]", "[](", "[a](b", "\n", "\r", " ", "|", "- ", "`"])(
  "100,000 characters of %j hold nobody up",
  (piece) => {
    const begun = workedMs();
    // The closing x makes long runs end in something that fits no pattern. Rescanning from each
    // beginning would cost about 5 billion steps for 100,000 characters.
    excerpt(`${piece.repeat(100_000 / piece.length)}x`);
    expect(workedMs() - begun).toBeLessThan(1000);
  },
);
