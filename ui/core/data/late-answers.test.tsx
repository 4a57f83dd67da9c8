/*
 * Checks with promises settled by hand that what is out of date loses. The cleanup of an effect
 * makes `takeAnswer` drop the earlier question's answer, and a check from `useNewest` turns false
 * once something newer begins or the screen is left.
 */
import { act, renderHook } from "@testing-library/react";
import { useEffect, useState } from "react";
import { expect, it } from "vitest";
import { takeAnswer, useNewest } from ".";

it("drops the answer to an earlier question, also when it comes last", async () => {
  const asked = new Map<string, (found: string) => void>();
  const ask = (name: string) => new Promise<string>((resolve) => asked.set(name, resolve));
  const answer = (name: string) => act(async () => asked.get(name)?.(`of ${name}`));
  const { result, rerender } = renderHook(
    ({ name }) => {
      const [found, setFound] = useState("");
      useEffect(() => takeAnswer(ask(name), setFound), [name]);
      return found;
    },
    { initialProps: { name: "almanac" } },
  );
  rerender({ name: "porter" });
  // The newer answer comes first: were the older one still taken after it, "of almanac" would
  // stand in the end.
  await answer("porter");
  await answer("almanac");
  expect(result.current).toBe("of porter");
});

it("knows the newest of what was begun, until its screen is left", () => {
  const { result, unmount } = renderHook(useNewest);
  const begin = result.current;
  const isFirst = begin();
  expect(isFirst()).toBe(true);
  const isSecond = begin();
  expect([isFirst(), isSecond()]).toEqual([false, true]);
  unmount();
  expect(isSecond()).toBe(false);
});
