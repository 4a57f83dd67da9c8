/*
 * Checks imagesKeptFor against a fake host that stores a picture at once but holds back its answer
 * until the test releases it. Between changes of the draft, named() compares each name that
 * keptName gives with what the host holds under it. So every step may cut into a hand-over that is
 * still running.
 */
import { isDraftPicture } from "@shared/draft-names";
import { expect, it, vi } from "vitest";
import { installFakeHost } from "../../core/session/testing/fake-host";

const kept = new Map<string, string>();
const answers: (() => void)[] = [];
installFakeHost({
  getDraftPicture: async (name) => kept.get(name) ?? null,
  keepText: (_user, name, value) =>
    new Promise((resolve) => {
      // Other texts are answered at once; only pictures wait in answers.
      if (!isDraftPicture(name)) return resolve({ ok: true });
      // A refused picture leaves the former one under that name, so a name given too early would
      // point to another image.
      const isTaken = !value?.includes("too many");
      if (value === null) kept.delete(name);
      else if (isTaken) kept.set(name, value);
      answers.push(() => resolve(isTaken ? { ok: true } : { ok: false, error: "no room" }));
    }),
});
/**
 * Imported only here, since a static import would run before the fake host is installed.
 */
const { imagesKeptFor, keptName } = await import("./kept-images");

const image = (name: string) => ({ file: new File(["x"], name), preview: "data:,eA==", width: 1, height: 1 });
const nameIn = (written = "{}"): string => JSON.parse(written).name;

it("names an image only where the host has that very one, whatever is done to the others meanwhile", async () => {
  const [a, b, c, d, e] = [image("a"), image("b"), image("too many"), image("d"), image("e")];
  const all = [a, b, c, d, e];
  const images = imagesKeptFor("pumps");
  // Until the load has ended, change() hands nothing over.
  await images.load(() => {});
  const named = () =>
    all.flatMap((image) => {
      const name = keptName(image);
      if (name) expect(nameIn(kept.get(name))).toBe(image.file.name);
      return name ? image.file.name : [];
    });
  const steps = [[a, b, c], [a, b, c, d], [b, c, d], [c, d, a], [], [e, d], [d], [d, b, a]];
  // Changed in the middle of what the host is still to be handed, and when it has all of that.
  for (const pause of [0, 1, 2, 9])
    for (const step of steps) {
      images.change(step);
      named();
      for (let turn = 0; turn < pause; turn++) {
        // One answer lets one write go on; the timeout then lets the hand-over reach its next
        // write before the check.
        answers.shift()?.();
        await new Promise((resolve) => setTimeout(resolve));
        named();
      }
    }
  await vi.waitFor(() => {
    answers.shift()?.();
    // In the order of all, while the host's values below follow the places of the last step.
    expect(named()).toEqual(["a", "b", "d"]);
  });
  expect([...kept.values()].map(nameIn)).toEqual(["d", "b", "a"]);
});
