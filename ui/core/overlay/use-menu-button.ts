import { type MouseEvent, useId, useState } from "react";

/** What a button and the menu that it opens need of each other. The menu is there while `menu` is. */
export function useMenuButton() {
  const id = useId();
  const [anchor, setAnchor] = useState<HTMLElement | null>(null);
  return {
    button: {
      "data-menu-button": id,
      "aria-haspopup": "menu" as const,
      "aria-expanded": anchor !== null,
      onClick: ({ currentTarget }: MouseEvent<HTMLElement>) => setAnchor(anchor ? null : currentTarget),
    },
    menu: anchor && {
      anchor,
      returnFocusTo: anchor,
      // Else the press that closes the menu by its button would open it again.
      ignoreSelector: `[data-menu-button="${id}"]`,
      onClose: () => setAnchor(null),
    },
  };
}
