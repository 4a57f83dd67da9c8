/*
 * Draws the choice of uses and duration, the consent text and the buttons, and keeps no state of
 * its own. The caller passes in the pick and the proposal and gets a whole new pick back on every
 * change. The bounds decide which choices are offered, and the confirm button stays off until a
 * proposal has been loaded.
 */
import { Busy, Button, mergeClassNames, Radio, stripControlChars } from "@core";
import { DEFAULT_GRANT_BOUNDS, type GrantBounds, type GrantProposal, grantConnectionText, shortDigest } from "./grant";
import type { GrantPick } from "./grants-api";
import "./grants.css";

interface Choice {
  /**
   * Uses or minutes, depending on the list the choice belongs to.
   */
  value: number;
  label: string;
}

/**
 * The largest value equals the default bound of 25, so without other bounds all four are offered.
 */
export const GRANT_USE_CHOICES: readonly Choice[] = [
  { value: 1, label: "Once" },
  { value: 5, label: "5 times" },
  { value: 10, label: "10 times" },
  { value: 25, label: "25 times" },
];

/** In minutes. */
export const GRANT_DURATION_CHOICES: readonly Choice[] = [
  { value: 60, label: "1 hour" },
  { value: 1440, label: "1 day" },
  { value: 10_080, label: "7 days" },
];

export interface GrantChoiceRowProps {
  /**
   * Serves as the id of the label, the shared name of the radios and the start of their test ids,
   * so it must be unique on the page.
   */
  id: string;
  label: string;
  choices: readonly Choice[];
  value: number;
  disabled?: boolean;
  onChange: (value: number) => void;
}

export const GrantChoiceRow = ({ id, label, choices, value, disabled, onChange }: GrantChoiceRowProps) => (
  <div className="grant-row" role="radiogroup" aria-labelledby={id}>
    <span className="faint" id={id}>
      {label}
    </span>
    {choices.map((choice) => (
      <Radio
        key={choice.value}
        name={id}
        checked={choice.value === value}
        disabled={disabled}
        data-testid={`${id}-${choice.value}`}
        onChange={() => onChange(choice.value)}
      >
        {choice.label}
      </Radio>
    ))}
  </div>
);

export interface ClassGrantPickerProps {
  approvalId: string;
  pick: GrantPick;
  bounds?: GrantBounds;
  /**
   * While loading is true this may still belong to the previous pick; it is then shown as stale
   * and cannot be confirmed.
   */
  proposal: GrantProposal | null;
  loading: boolean;
  creating: boolean;
  /** Why it did not work, or what changed meanwhile. */
  error: string | null;
  /**
   * Receives the complete pick, with the field that was not touched carried over.
   */
  onPick: (pick: GrantPick) => void;
  onConfirm: () => void;
  onCancel: () => void;
}

/** How often and how long a kind of action is allowed, and what exactly that would be. */
export function ClassGrantPicker(props: ClassGrantPickerProps) {
  // Choices above the bounds are left out: with maxUses at 10, the row offers 1, 5 and 10. A pick
  // above its bound would leave that row with no radio checked.
  const { pick, bounds = DEFAULT_GRANT_BOUNDS, proposal, loading, creating, error, onPick } = props;
  // Reduces the approval id to letters, digits, underscores and hyphens, at most 40 of them, so
  // that it fits into element ids. For example "ap:1/2" gives "cg-ap12", and the rows become
  // "cg-ap12-uses" and "cg-ap12-expiry".
  const group = `cg-${props.approvalId.replace(/[^\w-]/g, "").slice(0, 40)}`;
  // Locks the two rows during a preview as well as during creation. Cancel is locked only during
  // creation, so the user can still leave while a preview loads.
  const disabled = loading || creating;
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset's legend would break the heading out of the flow
    <div
      className="grant-picker"
      role="group"
      aria-label="Allow for this kind of action"
      data-testid="class-grant-picker"
    >
      <h3>Allow for this kind of action</h3>
      <GrantChoiceRow
        id={`${group}-uses`}
        label="Times"
        choices={GRANT_USE_CHOICES.filter(({ value }) => value <= bounds.maxUses)}
        value={pick.maxUses}
        disabled={disabled}
        onChange={(maxUses) => onPick({ ...pick, maxUses })}
      />
      <GrantChoiceRow
        id={`${group}-expiry`}
        label="For"
        choices={GRANT_DURATION_CHOICES.filter(({ value }) => value <= bounds.maxTtlMinutes)}
        value={pick.expiresInMinutes}
        disabled={disabled}
        onChange={(expiresInMinutes) => onPick({ ...pick, expiresInMinutes })}
      />
      <div className="grant-row" data-testid="class-grant-connection">
        <span className="faint">Account</span>
        <span className="grow">{proposal ? grantConnectionText(proposal) : "Checking the connection…"}</span>
      </div>
      <div aria-live="polite">
        {loading && !proposal && (
          <div className="state" data-testid="class-grant-loading">
            <Busy />
            Preparing the grant…
          </div>
        )}
        {proposal && (
          <div className={mergeClassNames("grant-consent", loading && "stale")} data-testid="class-grant-consent">
            <div className="faint">You are allowing</div>
            <div data-testid="class-grant-summary">{stripControlChars(proposal.summary)}</div>
            <div className="meta" title={proposal.digest}>
              Consent digest <span className="mono">{shortDigest(proposal.digest)}</span>
            </div>
          </div>
        )}
        {error && (
          <p className="tone-danger" role="alert" data-testid="class-grant-error">
            {error}
          </p>
        )}
      </div>
      <div className="ask-acts">
        <Button
          busy={creating}
          disabled={!creating && (loading || !proposal)}
          data-testid="class-grant-confirm"
          onClick={props.onConfirm}
        >
          Allow and approve
        </Button>
        <Button kind="quiet" disabled={creating} data-testid="class-grant-cancel" onClick={props.onCancel}>
          Cancel
        </Button>
      </div>
      <p className="meta">
        Destructive actions and workspace approval rules still ask. Revoke any time in Preferences › Action grants.
      </p>
    </div>
  );
}
