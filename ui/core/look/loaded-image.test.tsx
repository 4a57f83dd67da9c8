import { fireEvent, render, screen } from "@testing-library/react";
import { expect, it, vi } from "vitest";
import { LoadedImage } from "./loaded-image";

it("draws large pictures one after the other, usual and broken ones at once", async () => {
  const sizes = { first: 24, second: 24, usual: 12, broken: 0 };
  const names = Object.keys(sizes);
  render(names.map((name) => <LoadedImage key={name} alt={name} src={`/${name}.png`} />));
  const isDrawn = (name: string) => screen.getByAltText(name).style.opacity !== "0";
  expect(names.filter(isDrawn)).toEqual([]);
  for (const [name, megapixels] of Object.entries(sizes)) {
    const picture = screen.getByAltText(name);
    Object.defineProperties(picture, { naturalWidth: { value: megapixels * 1000 }, naturalHeight: { value: 1000 } });
    if (megapixels > 0) fireEvent.load(picture);
    else fireEvent.error(picture);
  }
  await vi.waitFor(() => expect(isDrawn("first")).toBe(true), { interval: 1 });
  expect(names.filter(isDrawn)).toEqual(["first", "usual", "broken"]);
  await vi.waitFor(() => expect(isDrawn("second")).toBe(true));
});
