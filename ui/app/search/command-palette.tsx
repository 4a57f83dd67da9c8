import { latePart } from "@core";
import { usePaletteOpening } from "./use-palette-opening";

export const OpenPalette = latePart(() => import("./open-palette").then((module) => module.OpenPalette));

/** The way to every place of the program by keyboard. Shows nothing until it is asked for. */
export function CommandPalette() {
  const { isOpen, close } = usePaletteOpening();
  return isOpen && <OpenPalette onClose={close} />;
}
