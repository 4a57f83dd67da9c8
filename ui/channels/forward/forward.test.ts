/*
 * Checks the wording of a forwarded message and which destinations are offered, on plain values
 * without a server.
 */
import { expect, it } from "vitest";
import { channelDestinations, dmDestinations, findDestinations, forwardedText } from ".";

const HEAD = "↪\uFE0E *Forwarded from #lab · Ines*";

// A blank note adds nothing above the heading, an empty quote keeps its "> ", and 3000 characters
// are cut to 2000.
it.each([
  ["one\n\ntwo", " ", `${HEAD}\n> one\n> \n> two`],
  ["[attachment:att_1]", undefined, `${HEAD}\n> `],
  ["x".repeat(3000), " look ", `look\n\n${HEAD}\n> ${"x".repeat(2000)}`],
])("quotes a message (%#)", (content, note, expected) => {
  expect(forwardedText({ content, authorName: "Ines", channel: "lab", note })).toBe(expected);
});

it("offers only where the user can write", () => {
  const channel = (id: string, is_member?: number) => ({ id, slug: id, name: id.toUpperCase(), is_member });
  // "old" has no is_member and stays, while the empty object lacks an id and is dropped.
  const channels = channelDestinations({ channels: [channel("out", 0), channel("in", 1), channel("old"), {}] });
  expect(channels.map(({ slug }) => slug)).toEqual(["in", "old"]);
  const dms = dmDestinations({ dms: [{ id: "d", slug: "dm-1" }] });
  expect(dms).toMatchObject([{ name: "Direct Message", isDm: true }]);
  // The query is trimmed and lowercased to "dm-1", which matches the slug, not the name.
  expect(findDestinations([...channels, ...dms], " DM-1 ")).toEqual(dms);
});
