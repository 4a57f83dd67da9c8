/*
 * Fires load events at pictures of invented sizes, one after another, and checks which of them the
 * page still hears of. A refused picture loses its src and its onLoad never runs.
 */
import { API_BASE } from "@core";
import { fireEvent, render, screen } from "@testing-library/react";
import { expect, it, vi } from "vitest";
import { refuseHugePictures } from "./refuse-huge-pictures";

interface Picture {
  name: string;
  megapixels: number;
  from?: string;
  isAskedFor?: boolean;
}

it("draws some huge pictures beside any number of usual ones, another one when somebody opens it, and less from elsewhere", async () => {
  vi.stubGlobal("fetch", async () => new Response("a photo"));
  refuseHugePictures();
  const from = "https://elsewhere.example";
  // Four of 130 make 520 megapixels, and a fifth would make 650, over the 600 allowed together.
  // The opened one is weighed alone against 150, which the bomb exceeds. From elsewhere, 12 fits
  // under 13, but a second 12 does not.
  const pictures: Picture[] = [
    ...["1", "2", "3", "4", "5", "6"].map((name) => ({ name, megapixels: 130 })),
    { name: "usual", megapixels: 12 },
    { name: "opened", megapixels: 130, isAskedFor: true },
    { name: "bomb", megapixels: 900, isAskedFor: true },
    { name: "photo", megapixels: 12, from },
    { name: "second photo", megapixels: 12, from },
    { name: "preview", megapixels: 2, from },
  ];
  const onLoad = vi.fn();
  render(
    pictures.map(({ name, from = API_BASE, isAskedFor }) => (
      <img
        key={name}
        alt={name}
        src={`${from}/${name}.jpg`}
        data-asked-for={isAskedFor ? "" : undefined}
        onLoad={() => onLoad(name)}
      />
    )),
  );
  for (const { name, megapixels } of pictures) {
    const picture = screen.getByAltText<HTMLImageElement>(name);
    // Width times height gives the megapixels: 12,000 by 1,000 are 12 million.
    Object.defineProperties(picture, { naturalWidth: { value: megapixels * 1000 }, naturalHeight: { value: 1000 } });
    const before = onLoad.mock.calls.length;
    fireEvent.load(picture);
    // Weighing is asynchronous, and each result depends on those accepted before.
    await vi.waitFor(() => expect(onLoad.mock.calls.length > before || !picture.getAttribute("src")).toBe(true));
  }
  const drawn = ["1", "2", "3", "4", "usual", "opened", "photo", "preview"];
  expect(onLoad.mock.calls.flat()).toEqual(drawn);
});
