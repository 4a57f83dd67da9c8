/*
 * Explains on the card why a call was held for a person: a tool definition that changed or could
 * not be verified, a risky flow of data, or both. ApprovalParkContext draws a section for each
 * reason present, and both sections share the Reason frame. Text that comes from the tool or its
 * definition goes through shownText before it is drawn.
 */
import { Icon, mergeClassNames, shownText } from "@core";
import { TriangleAlert } from "lucide-react";
import type { ReactNode } from "react";
import type { ApprovalPark, SchemaPin, Trifecta } from "./approval-record";
import "./approvals.css";

export interface ApprovalParkContextProps {
  park?: ApprovalPark | null;
  compact?: boolean;
}

/** Why the engine put a call before a person. */
export function ApprovalParkContext({ park, compact }: ApprovalParkContextProps) {
  // A park without either reason draws nothing, so no empty box is left on the card.
  if (!park?.schemaPin && !park?.trifecta) return null;
  return (
    <div className={mergeClassNames("park", compact && "compact")} data-testid="approval-park-context">
      {park.schemaPin && <PinReason pin={park.schemaPin} />}
      {park.trifecta && <TrifectaReason trifecta={park.trifecta} both={park.both} />}
    </div>
  );
}

/**
 * The test id sits on the section, so each reason can be found apart from the other.
 */
const Reason = ({ heading, testId, children }: { heading: string; testId: string; children: ReactNode }) => (
  <section className="park-reason" data-testid={testId}>
    <h3 className="tone-attention">
      <Icon icon={TriangleAlert} size="sm" />
      {heading}
    </h3>
    {children}
  </section>
);

/**
 * The unverified sentence names the definition record only for the reason "store"; a null reason
 * gets the other wording. The two flips are independent of the status and use the alert role, so
 * that assistive technology can announce them. Field names may repeat, which is why the list is
 * keyed by index.
 */
function PinReason({ pin }: { pin: SchemaPin }) {
  const { status, unverifiedReason, destructiveFlip, readOnlyFlip, changedFields, summary } = pin;
  return (
    <Reason
      heading={status === "changed" ? "Tool definition changed" : "Tool definition not verified"}
      testId="approval-schema-pin"
    >
      {status === "unverified" && (
        <p data-testid="approval-pin-unverified">
          {unverifiedReason === "store"
            ? "Could not verify this tool: the definition record was unavailable."
            : "Could not verify this tool: its definition could not be read."}
        </p>
      )}
      {destructiveFlip && (
        <p className="strong" role="alert" data-testid="approval-pin-destructive">
          Its destructive marking changed.
        </p>
      )}
      {readOnlyFlip && (
        <p className="strong" role="alert" data-testid="approval-pin-readonly">
          Its read-only marking changed.
        </p>
      )}
      {changedFields.length > 0 && (
        <div data-testid="approval-pin-fields">
          Changed fields:
          <ul className="mono">
            {changedFields.map((field, index) => (
              <li key={index}>{shownText(field)}</li>
            ))}
          </ul>
        </div>
      )}
      {summary && <p data-testid="approval-pin-summary">From the tool definition: {shownText(summary)}</p>}
    </Reason>
  );
}

/**
 * The flag changes only the heading: "Also flagged" tells the reader that the definition section
 * above is a reason as well.
 */
function TrifectaReason({ trifecta, both }: { trifecta: Trifecta; both: boolean }) {
  // The const assertion keeps each row a pair of label and names. Without it both places would
  // have the type string or string list, and the join below would not compile.
  const rows = [
    ["Private data", trifecta.privateData],
    ["Untrusted input", trifecta.untrusted],
    ["Can send out", trifecta.egress],
  ] as const;
  return (
    <Reason
      heading={both ? "Also flagged: data-flow risk (trifecta)" : "Flagged: data-flow risk (trifecta)"}
      testId="approval-trifecta"
    >
      {rows.map(
        ([label, names]) =>
          names.length > 0 && (
            <p key={label}>
              <span className="strong">{label}</span>: {shownText(names.join(", "))}
            </p>
          ),
      )}
    </Reason>
  );
}
