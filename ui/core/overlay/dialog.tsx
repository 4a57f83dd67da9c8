import { type LucideIcon, X } from "lucide-react";
import type { ReactNode } from "react";
import { ErrorBoundary } from "../gate/error-boundary";
import { Button } from "../look/button";
import { FieldNote } from "../look/field-note";
import { Icon } from "../look/icon";
import { IconButton } from "../look/icon-button";
import { OverlayLayer, type OverlayLayerProps, useLayerClose } from "./overlay-layer";

interface DialogHeadProps {
  icon?: LucideIcon;
  /** In place of the icon: the face of whom it is about. */
  mark?: ReactNode;
  title: string;
  /** Stands beside the title. */
  aside?: ReactNode;
}

export interface DialogProps extends DialogHeadProps, Omit<OverlayLayerProps, "kind" | "role"> {}

/** A dialog with its name and the way out on top. Its answers stand in a `dialog-acts` at the end, the filled one last. */
export const Dialog = ({ icon, mark, title, aside, children, ...layer }: DialogProps) => (
  <OverlayLayer kind="modal" label={title} {...layer}>
    <DialogHead icon={icon} mark={mark} title={title} aside={aside} />
    <ErrorBoundary>{children}</ErrorBoundary>
  </OverlayLayer>
);

function DialogHead({ icon, mark = icon && <Icon icon={icon} />, title, aside }: DialogHeadProps) {
  const { close } = useLayerClose();
  return (
    <header className="dialog-head">
      {mark && <span className="mark">{mark}</span>}
      <h2 className="cut">{title}</h2>
      <span className="grow">{aside}</span>
      <IconButton icon={X} label="Close" onClick={() => close(true)} />
    </header>
  );
}

/** A line of a dialog: its sign in the gutter, its field so that the words in it stand on the edge. */
export const DialogLine = ({ icon, children }: { icon?: LucideIcon; children: ReactNode }) => (
  <div className="dialog-line">
    <span className="mark">{icon && <Icon icon={icon} />}</span>
    {children}
  </div>
);

/** Leaves the dialog around it as it is. */
export function CancelButton() {
  const { close } = useLayerClose();
  return <Button onClick={() => close(true)}>Cancel</Button>;
}

/** Why the last answer did not work. */
export const DialogError = ({ children }: { children: ReactNode }) =>
  children && (
    <div className="dialog-words">
      <FieldNote error>{children}</FieldNote>
    </div>
  );
