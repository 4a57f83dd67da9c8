const ROOT_ID = "tq-overlay-root";

/** The element at the end of the page that holds everything that floats. */
export function getOverlayRoot(): HTMLElement {
  const present = document.getElementById(ROOT_ID);
  if (present) return present;
  const root = document.createElement("div");
  root.id = ROOT_ID;
  root.style.display = "contents";
  document.body.append(root);
  return root;
}
