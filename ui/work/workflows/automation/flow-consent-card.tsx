/*
 * Lists what a workflow writes and where it sends data, above a checkbox for agreeing to it. With
 * nothing to list it says so in a sentence, and the checkbox stays. The card holds no state: the
 * tick comes from the parent and changes go back to it.
 */
import { Checkbox, mergeClassNames } from "@core";
import type { FlowDisclosure } from "./flow-disclosure";

/**
 * An empty list renders nothing, its heading included. The lines serve as keys, so they must be
 * distinct within a list.
 */
const Effects = ({ title, lines, isAddress }: { title: string; lines: readonly string[]; isAddress?: boolean }) =>
  lines.length > 0 && (
    <div>
      <h3>{title}</h3>
      <ul className={isAddress ? "mono" : undefined}>
        {lines.map((line) => (
          <li key={line}>{line}</li>
        ))}
      </ul>
    </div>
  );

export interface FlowConsentCardProps {
  disclosure: FlowDisclosure;
  checked: boolean;
  onChange: (checked: boolean) => void;
}

/** What a workflow will do while nobody watches, and whether somebody agrees to it. */
export function FlowConsentCard({ disclosure: { writes, egress }, checked, onChange }: FlowConsentCardProps) {
  // Sending data out gives the card an extra class; writes alone do not.
  return (
    <div
      className={mergeClassNames("ask consent-card", egress.length > 0 && "waits")}
      data-testid="automation-disclosure"
    >
      <p className="ask-title">When this runs, with no one watching, the flow will:</p>
      {writes.length + egress.length === 0 ? (
        <p className="ask-text">
          Only read the triggering message and reply to its agent. It writes nothing and calls no external URLs.
        </p>
      ) : (
        // biome-ignore lint/a11y/noNoninteractiveTabindex: a long list scrolls by the keyboard, too
        <section className="consent-effects scroll" tabIndex={0} aria-label="What the flow will do">
          <Effects title="Write" lines={writes} />
          <Effects title="Send data to" lines={egress} isAddress />
        </section>
      )}
      <Checkbox checked={checked} onChange={onChange}>
        I understand this flow will run automatically on matching messages and I consent to what is listed above.
      </Checkbox>
    </div>
  );
}
