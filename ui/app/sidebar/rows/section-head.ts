import type { FocusHeir } from "@core";

/** The head of a section takes the focus of a row, field or button that goes. */
export const sectionHead: FocusHeir = (around) =>
  around.find((part) => part.matches(".side-group"))?.querySelector<HTMLElement>("[data-sec-key]");
