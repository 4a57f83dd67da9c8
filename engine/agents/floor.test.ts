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
  await Promise.all([..."aaaabcbc"].map(turn));
  expect(order.join("")).toBe("abcabcaa");
});
