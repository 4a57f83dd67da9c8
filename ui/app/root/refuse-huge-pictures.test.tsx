import { fireEvent, render, screen } from "@testing-library/react";
import { expect, it } from "vitest";
import { refuseHugePictures } from "./refuse-huge-pictures";

interface Picture {
  name: string;
  megapixels: number;
  isAskedFor?: boolean;
}

function load({ name, megapixels }: Picture): boolean {
  const picture = screen.getByAltText<HTMLImageElement>(name);
  Object.defineProperties(picture, {
    naturalWidth: { get: () => (picture.getAttribute("src") ? megapixels * 1000 : 0) },
    naturalHeight: { value: 1000 },
    complete: { value: true },
  });
  fireEvent.load(picture);
  return picture.getAttribute("src") !== "";
}

it("draws only some huge pictures beside any number of usual ones, and another one when somebody opens it", () => {
  refuseHugePictures();
  const pictures: Picture[] = [
    ...["1", "2", "3", "4", "5", "6"].map((name) => ({ name, megapixels: 130 })),
    { name: "usual", megapixels: 12 },
    { name: "opened", megapixels: 130, isAskedFor: true },
    { name: "bomb", megapixels: 900, isAskedFor: true },
  ];
  render(
    pictures.map(({ name, isAskedFor }) => (
      <img key={name} alt={name} src={`/${name}.png`} data-asked-for={isAskedFor ? "" : undefined} />
    )),
  );
  expect(pictures.filter(load).map(({ name }) => name)).toEqual(["1", "2", "3", "4", "usual", "opened"]);
});
