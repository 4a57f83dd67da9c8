/*
 * Checks when `LoadedImage` uncovers a picture and when it asks for one again. The tests set sizes
 * and loading state on the elements by hand and fire the events themselves, and those about
 * waiting move a fake clock. "Drawn" means that the inline opacity is no longer 0.
 */
import { fireEvent, render, screen } from "@testing-library/react";
import { expect, it, onTestFinished, vi } from "vitest";
import { API_BASE } from "../session";
import { LoadedImage } from "./loaded-image";

it("draws large pictures one after the other, others some at a time, photos and small ones at once", async () => {
  // In megapixels: 19 becomes 19,000 by 1,000 pixels, above the limit for ordinary pictures but
  // below the one for photos.
  const sizes = { first: 19, second: 19, third: 19, fourth: 19, fifth: 130, photo: 19, small: 2, broken: 0 };
  const names = Object.keys(sizes);
  render(names.map((name) => <LoadedImage key={name} alt={name} src={`/${name}.png`} />));
  const isDrawn = (name: string) => screen.getByAltText(name).style.opacity !== "0";
  expect(names.filter(isDrawn)).toEqual([]);
  for (const [name, megapixels] of Object.entries(sizes)) {
    const picture = screen.getByAltText(name);
    Object.defineProperties(picture, { naturalWidth: { value: megapixels * 1000 }, naturalHeight: { value: 1000 } });
    if (megapixels > 0) fireEvent(picture, new CustomEvent("load", { detail: { isPhoto: name === "photo" } }));
    else fireEvent.error(picture);
  }
  // "first" starts the queue and is uncovered before the first await; the later large ones find it
  // running and wait.
  expect(names.filter(isDrawn)).toEqual(["first", "photo", "small", "broken"]);
  // The second round takes three pictures, 57 of at most 60 megapixels; "fifth" would exceed that
  // and goes alone in the next. The short interval catches the moment between the rounds.
  await vi.waitFor(() => expect(isDrawn("second")).toBe(true), { interval: 1 });
  expect(names.filter((name) => !isDrawn(name))).toEqual(["fifth"]);
  await vi.waitFor(() => expect(isDrawn("fifth")).toBe(true));
});

it("is asked for anew when nothing comes of it, and neither while it comes nor in place of the next one", async () => {
  vi.useFakeTimers();
  const { rerender } = render(
    ["dead", "slow"].map((name) => <LoadedImage key={name} alt={name} src={`${API_BASE}/${name}.png`} />),
  );
  const [dead, slow] = ["dead", "slow"].map((name) => screen.getByAltText(name));
  // A complete picture is never asked for again, so both must count as unfinished; the width set
  // on "slow" marks it as begun.
  for (const picture of [dead, slow]) Object.defineProperty(picture, "complete", { value: false });
  Object.defineProperty(slow, "naturalWidth", { value: 1000 });
  vi.advanceTimersByTime(15_000);
  expect([dead, slow].map((picture) => picture?.getAttribute("src"))).toEqual([null, `${API_BASE}/slow.png`]);
  rerender([<LoadedImage key="dead" alt="dead" src="/next.png" />]);
  vi.advanceTimersByTime(1_000);
  // The frame that would put the old address back has run by now, and must have left the new one
  // alone.
  expect(dead?.getAttribute("src")).toBe("/next.png");
  vi.useRealTimers();
});

it("leaves one from elsewhere its time, of which nothing is seen before all has come", () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const address = "https://elsewhere.example/photo.jpg";
  render(<LoadedImage alt="photo" src={address} />);
  const photo = screen.getByAltText("photo");
  Object.defineProperty(photo, "complete", { value: false });
  vi.advanceTimersByTime(15_000);
  expect(photo.getAttribute("src")).toBe(address);
  vi.advanceTimersByTime(45_000);
  // 60 seconds have passed in all. The address is gone only until the next frame, which the clock
  // hasn't reached.
  expect(photo.getAttribute("src")).toBeNull();
});

it("takes no screen along when its address is none", () => {
  // This can't be parsed as a URL, and an error thrown in an effect would unmount the whole tree.
  render(<LoadedImage alt="photo" src="https://[" />);
  expect(screen.getByAltText("photo")).toBeTruthy();
});

it("keeps a window that stays open for weeks no busier than before", () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  render(<LoadedImage alt="face" src="/face.png" />);
  const look = vi.fn(() => 100);
  Object.defineProperty(screen.getByAltText("face"), "naturalWidth", { get: look });
  // A timer takes no more than 25 days, and runs at once when it is to wait for longer.
  vi.advanceTimersByTime(15_000 * 2 ** 18);
  // Some 45 days with waits capped at an hour make about 1,100 looks, each reading the width once.
  expect(look.mock.calls.length).toBeLessThan(2_000);
});
