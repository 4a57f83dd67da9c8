/*
 * Checks the order in which a floor is handed on, with one place and with two.
 */
import { expect, test } from "vitest";
import { Floor } from "./floor";

test("whoever asks for many turns keeps nobody else waiting for more than one of them", async () => {
  const floor = new Floor();
  const order: string[] = [];
  const turn = async (person: string) => {
    const giveBack = await floor.take("almanac", person);
    order.push(person);
    await Promise.resolve();
    giveBack();
  };
  // The first "a" gets the floor at once and the rest queue up. Then "b" and "c", who had no turn
  // yet, pass the waiting "a"s; after that the longest wait since the last turn decides, until
  // only "a"s are left.
  await Promise.all([..."aaaabcbc"].map(turn));
  expect(order.join("")).toBe("abcabcaa");
});

test("as many as it is made for have the floor at once, and whoever is done hands it on", async () => {
  const floor = new Floor(2);
  const [first, second] = await Promise.all([floor.take("hosts", "a"), floor.take("hosts", "b")]);
  const begun: string[] = [];
  const others = [..."cd"].map((one) =>
    floor.take("hosts", one).then((giveBack) => {
      begun.push(one);
      return giveBack;
    }),
  );
  first();
  const giveBack = await others[0];
  expect(begun).toEqual(["c"]);
  second();
  giveBack?.();
  await others[1];
  expect(begun).toEqual(["c", "d"]);
});
