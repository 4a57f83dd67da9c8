import { FieldNote, LinkButton, type Loaded } from "@core";

export interface PanelFailureProps {
  /** Why the last change failed. */
  error: string | null;
  loaded: Pick<Loaded<unknown>, "error" | "reload">;
}

/** The one line in which a panel says what didn't work. */
export function PanelFailure({ error, loaded }: PanelFailureProps) {
  const text = error ?? loaded.error;
  if (!text) return null;
  return (
    <FieldNote error>
      {text}
      {!error && <LinkButton onClick={() => void loaded.reload()}>Retry</LinkButton>}
    </FieldNote>
  );
}
