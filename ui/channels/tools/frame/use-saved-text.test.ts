/*
 * Runs `useSavedText` against an engine made of a few variables and checks what the screen shows,
 * what is stored and whether anything counts as unsaved. `openDesk` holds that engine, the draft
 * and the mounted hook; a case drives the desk it returns by typing, by changing the text as
 * others would, and by saving with a chosen mishap. The table of cases runs twice: with the hook
 * staying mounted, and with it unmounted and opened again after a save.
 */
import { act, renderHook } from "@testing-library/react";
import { expect, it } from "vitest";
import { mergeContents } from "./merge-contents";
import type { TextKeeper, Writing } from "./save-text";
import { useSavedText } from "./use-saved-text";

interface Text {
  content: string;
}
interface Stored extends Text {
  version: number;
}

/** Somebody who writes in a text, and what befalls it. */
function openDesk(comesBack: boolean) {
  let stored: Stored | null = { content: "one\ntwo\nthree", version: 1 };
  let fate = "";
  let meanwhile: string | undefined;
  let kept = "null";
  const read = () => {
    if (!stored) throw new Error("gone");
    return stored;
  };
  const put = (content: string) => {
    stored = { content, version: read().version + 1 };
  };
  const keeper: TextKeeper<Text, Stored> = {
    isSame: (one, other) => one.content === other.content,
    merge(base, mine, theirs) {
      const { content, clashAt } = mergeContents(base.content, mine.content, theirs.content);
      return { text: { content }, clashAt };
    },
    load: async () => read(),
    // The order decides what a mishap means: "refused" and "request lost" throw before anything is
    // stored, "answer lost" only after `put`, so the caller sees a failure although the version
    // has risen.
    async store({ content }, { version }) {
      if (meanwhile !== undefined) desk.type(meanwhile);
      // Cleared at once, so that a second call within the same save, after a refusal for its
      // version, does not type again.
      meanwhile = undefined;
      if (fate === "refused" || fate === "request lost") throw new Error(fate);
      if (version !== read().version) return { stored: read(), isRefused: true };
      put(content);
      if (fate === "answer lost") throw new Error(fate);
      return { stored: read() };
    },
  };
  const draft = {
    // The draft passes through JSON, so a hook that is opened again gets a copy and cannot rely on
    // the identity of the old objects.
    read: (): Writing<Text, Stored> | null => JSON.parse(kept),
    keep: (writing: Writing<Text, Stored> | null) => {
      kept = JSON.stringify(writing);
    },
  };
  // `catchesUp` counts only for the first stored text that a mounted hook sees. Whoever stays has
  // no draft by then, so it changes nothing; whoever comes back has it off, so the draft is not
  // put through `catchUp` on opening.
  const open = () =>
    renderHook(({ known }) => useSavedText({ keeper, stored: known, draft, catchesUp: !comesBack }), {
      initialProps: { known: read() },
    });
  let screen = open();
  const desk = {
    type: (content: string) => act(() => screen.result.current.change({ content })),
    others: put,
    delete: () => {
      stored = null;
    },
    /** Saves, with what goes wrong on the way and what is typed before the answer. */
    async save(next = "", typed?: string) {
      [fate, meanwhile] = [next, typed];
      let known: Stored | undefined;
      await act(async () => screen.result.current.save((saved) => (known = saved.stored)));
      // The callback runs only after a success. The hook then gets the new stored text from
      // outside; after a failure it goes on with the old one.
      if (known) screen.rerender({ known });
      // A deleted text cannot be opened again: `read` would throw.
      if (!comesBack || !stored) return;
      screen.unmount();
      screen = open();
    },
    seen: () => [screen.result.current.text?.content, stored?.content, screen.result.current.isUnsaved],
  };
  return desk;
}
type Desk = ReturnType<typeof openDesk>;

/**
 * `text` is what the screen shows in the end. `stored` may be left out if the engine has the same;
 * null means that it has none.
 */
const cases: [string, (desk: Desk) => Promise<void>, text: string, stored?: string | null][] = [
  [
    "what only the user changed",
    async (desk) => {
      desk.type("one\ntwo!\nthree");
      await desk.save();
    },
    "one\ntwo!\nthree",
  ],
  [
    "what only others changed",
    async (desk) => {
      desk.others("ONE\ntwo\nthree");
      await desk.save();
    },
    "ONE\ntwo\nthree",
  ],
  [
    "what both changed",
    async (desk) => {
      desk.type("one\ntwo\nthree!");
      desk.others("ONE\ntwo\nthree");
      await desk.save();
    },
    "ONE\ntwo\nthree!",
  ],
  [
    "one line that both changed, for a person to see",
    async (desk) => {
      desk.type("one\ntwo!\nthree");
      // Both changed line two, so the screen gets both versions, the others' first, and the engine
      // keeps theirs until the next save.
      desk.others("one\nTWO\nthree");
      await desk.save();
    },
    "one\nTWO\ntwo!\nthree",
    "one\nTWO\nthree",
  ],
  [
    "the same once it was looked at",
    async (desk) => {
      desk.type("one\ntwo!\nthree");
      desk.others("one\nTWO\nthree");
      await desk.save();
      desk.type("one\nTWO!\nthree");
      await desk.save();
    },
    "one\nTWO!\nthree",
  ],
  [
    "words that went on from a save whose answer was lost",
    async (desk) => {
      desk.type("one\ntwo\nthree a");
      await desk.save("answer lost");
      // The engine took "three a" as version 2 and is now at 3, while the screen knows only 1.
      // Compared with "three", line three would seem changed by both; it must be recognised as the
      // user's own.
      desk.others("ONE\ntwo\nthree a");
      desk.type("one\ntwo\nthree a b");
      await desk.save();
    },
    "ONE\ntwo\nthree a b",
  ],
  [
    "the same after two lost answers",
    async (desk) => {
      desk.type("one\ntwo a\nthree");
      await desk.save("answer lost");
      desk.type("one\ntwo a b\nthree");
      await desk.save("answer lost");
      desk.type("one\ntwo a b c\nthree");
      await desk.save();
    },
    "one\ntwo a b c\nthree",
  ],
  [
    "the same when the second save never arrived",
    async (desk) => {
      desk.type("one\ntwo a\nthree");
      await desk.save("answer lost");
      desk.type("one\ntwo a b\nthree");
      // Nothing arrives this time: the engine still has "two a", the text sent before the last
      // one, and that must be recognised too.
      await desk.save("request lost");
      desk.type("one\ntwo a b c\nthree");
      await desk.save();
    },
    "one\ntwo a b c\nthree",
  ],
  [
    "a refused text, until it is taken",
    async (desk) => {
      desk.type("one\ntwo!\nthree");
      await desk.save("refused");
    },
    "one\ntwo!\nthree",
    "one\ntwo\nthree",
  ],
  [
    "a text that was deleted meanwhile",
    async (desk) => {
      desk.type("one\ntwo!\nthree");
      desk.delete();
      await desk.save();
    },
    "one\ntwo!\nthree",
    null,
  ],
  [
    "what is typed before the answer",
    async (desk) => {
      desk.type("one\ntwo\nthree a");
      desk.others("ONE\ntwo\nthree");
      await desk.save("", "one\ntwo\nthree a b");
    },
    "one\ntwo\nthree a b",
    "ONE\ntwo\nthree a",
  ],
  [
    "the same, saved as well",
    async (desk) => {
      desk.type("one\ntwo\nthree a");
      desk.others("ONE\ntwo\nthree");
      await desk.save("", "one\ntwo\nthree a b");
      await desk.save();
    },
    "ONE\ntwo\nthree a b",
  ],
];

it.each(
  cases.flatMap(([what, ...rest]) => [
    [what, "who stays", false, ...rest] as const,
    [what, "who leaves and comes back", true, ...rest] as const,
  ]),
)("keeps %s, for somebody %s", async (_, __, comesBack, work, text, stored = text) => {
  const desk = openDesk(comesBack);
  await work(desk);
  // The default replaces only undefined, so null survives it, becomes undefined as in `seen`, and
  // differs from the text: unsaved.
  expect(desk.seen()).toEqual([text, stored ?? undefined, text !== stored]);
});

it("knows words that arrived without an answer also when they were taken back", async () => {
  const desk = openDesk(false);
  desk.type("one\ntwo!\nthree");
  await desk.save("answer lost");
  // This equals the text the hook was given, so the draft is emptied, but the writing in memory
  // stays. The next save can thus still tell that "two!" in the engine was its own.
  desk.type("one\ntwo\nthree");
  desk.type("one\ntwo?\nthree");
  await desk.save();
  expect(desk.seen()).toEqual(["one\ntwo?\nthree", "one\ntwo?\nthree", false]);
});
