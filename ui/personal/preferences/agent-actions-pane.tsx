/*
 * Draws the form for the workspace's action control and reports each edit, without keeping state
 * of its own. `view` is what the engine last answered and `settings` the working copy; comparing
 * the two decides whether there is anything to save or discard. Errors from the engine are sorted
 * to the row they concern, or to the end of the form when that row is not on screen. The buttons
 * hand saving, discarding and reloading to the parent.
 */
import { Button, FieldNote, Icon, Radio } from "@core";
import { Check } from "lucide-react";
import { formatGrantDate } from "../../agents";
import {
  type ActionControlSettings,
  type ActionControlView,
  type ActionFieldError,
  type ActionMode,
  isSameSettings,
} from "./action-control";
import { PreferenceRow, SegmentedControl } from "./preference-controls";

/**
 * The array order is the order of the radio buttons. The tier rows appear for "custom" alone; the
 * other two modes explain their effect in the hint.
 */
const MODES: readonly { value: ActionMode; label: string; hint: string }[] = [
  {
    value: "read_only",
    label: "Read-only",
    hint: "Agents can only run read tools. Write and destructive actions are blocked.",
  },
  {
    value: "all",
    label: "All",
    hint: "Default. Read tools run, write tools need approval, destructive tools stay blocked.",
  },
  { value: "custom", label: "Custom", hint: "Choose what happens for each risk level." },
];

/**
 * Offered for destructive and new actions, which the schema of the view also limits to these two
 * values. `as const` keeps the literal types, so `TierRow` can infer which values a row may
 * return.
 */
const STRICT_TIERS = [
  { value: "approve", label: "Require approval" },
  { value: "deny", label: "Deny" },
] as const;

/**
 * Read and write actions add the automatic choice in front of the strict ones.
 */
const TIERS = [{ value: "auto", label: "Run automatically" }, ...STRICT_TIERS] as const;

/** Where the engine's refusal of a field is shown; all others stand at the end of the form. */
const PLACES = {
  mode: "mode",
  "tiers.read": "read",
  "tiers.write": "write",
  "tiers.destructive": "destructive",
  new_actions: "newActions",
} as const;

/**
 * "form" is the place for whatever has no row of its own, such as the empty field of an
 * unexplained refusal.
 */
type ErrorPlace = (typeof PLACES)[keyof typeof PLACES] | "form";

/**
 * The field name comes from the engine, so own keys are checked: with `in`, an inherited name such
 * as "toString" would pass as a place.
 */
const isPlaced = (field: string): field is keyof typeof PLACES => Object.hasOwn(PLACES, field);

/** The rows of the tiers are there in "Custom" only; without them their errors would be said to nobody. */
function placeOfError(field: string, mode: ActionMode): ErrorPlace {
  // "tiers.write" gives "write" in custom mode, but "form" in mode "all". "mode" and "new_actions"
  // keep their places in every mode, since their rows are always drawn.
  if (!isPlaced(field) || (field.startsWith("tiers.") && mode !== "custom")) return "form";
  return PLACES[field];
}

const NAMED_SERVERS = 3;

/**
 * Explains the write row. With servers one to four it names "one, two, three and more"; with
 * exactly three, "and more" appears only if the engine says that its list was truncated. This
 * changes the hint alone: the automatic option stays selectable, and a refusal by the engine shows
 * up as an error in the row.
 */
function writeHint({ writeAutoAllowed, unverifiedServers, unverifiedTruncated }: ActionControlView): string {
  if (writeAutoAllowed) return "Create, send, update and other tools that change data.";
  const names = unverifiedServers.slice(0, NAMED_SERVERS).map(({ name }) => name);
  const more = unverifiedTruncated || unverifiedServers.length > NAMED_SERVERS ? " and more" : "";
  return `Unverified servers are connected (${names.join(", ")}${more}), so writes cannot run automatically.`;
}

/**
 * Fully controlled: `onEdit` receives the complete next settings, not a patch, so the parent can
 * store them as they come.
 */
export interface AgentActionsPaneProps {
  view: ActionControlView;
  settings: ActionControlSettings;
  errors: readonly ActionFieldError[];
  saving: boolean;
  saved: boolean;
  /** What the engine says when somebody else has changed the setting meanwhile. */
  conflict: string | null;
  saveFailed: boolean;
  onEdit: (settings: ActionControlSettings) => void;
  onSave: () => void;
  onDiscard: () => void;
  onReload: () => void;
}

export function AgentActionsPane(props: AgentActionsPaneProps) {
  const { view, settings, errors, saving, saved, conflict, saveFailed, onEdit, onSave, onDiscard, onReload } = props;
  const { mode, tiers, newActions } = settings;
  // Measured against the loaded view, so undoing an edit by hand disables Save and Discard again.
  // A workspace that was never configured is the exception: there Save is enabled without a
  // change, so that the defaults can be stored.
  const isChanged = !isSameSettings(settings, view.settings);
  // Without a date the hint of the new actions row reads "first used after you save this setting".
  const since = formatGrantDate(view.newActionsSince);
  // Collects the messages for one place together with the id that ties them to their control.
  // Places are worked out on each render from the current mode, so leaving "custom" moves the
  // errors of the tiers to the end of the form at once.
  const row = (place: ErrorPlace) => ({
    id: `ac-err-${place}`,
    messages: errors.filter(({ field }) => placeOfError(field, mode) === place).map(({ message }) => message),
  });
  const modeErrors = row("mode");
  // Merges one tier into the others. The spread of `settings` keeps mode and new actions, and
  // choosing another mode keeps the tiers, so a return to "custom" finds them as they were.
  const setTier = (tier: Partial<ActionControlSettings["tiers"]>) =>
    onEdit({ ...settings, tiers: { ...tiers, ...tier } });
  return (
    <div data-testid="agent-actions-pane" data-mode={mode}>
      <div className="pref-intro">
        {view.flag === "shadow" ? (
          <p data-testid="ac-shadow-note">
            Shadow mode: the engine records what this setting would block, but does not block anything yet.
          </p>
        ) : (
          <p data-testid="ac-enforce-note">Enforced: agents follow this setting now.</p>
        )}
        {!view.configured && (
          <p data-testid="ac-not-configured">
            Not saved yet. Until you save, the engine applies no workspace restriction.
          </p>
        )}
        <p>
          Applies to marketplace tools that agents call through the Tamberlyn gateway. It can only make agent actions
          stricter, never looser. Approvals still happen only in QOR.
        </p>
      </div>
      <h3 className="pref-caption" id="ac-mode">
        What agents can do
      </h3>
      <div
        role="radiogroup"
        aria-labelledby="ac-mode"
        aria-describedby={modeErrors.messages.length ? modeErrors.id : undefined}
        className="pref-modes"
      >
        {MODES.map(({ value, label, hint }) => (
          <Radio
            key={value}
            name="ac-mode"
            data-testid={`ac-mode-${value}`}
            checked={value === mode}
            disabled={saving}
            onChange={() => onEdit({ ...settings, mode: value })}
          >
            <span className="pref-text">
              {label}
              <span className="meta">{hint}</span>
            </span>
          </Radio>
        ))}
      </div>
      <Errors {...modeErrors} />
      {mode === "custom" && (
        <div className="pref-group" data-testid="ac-tiers">
          <TierRow
            label="Read actions"
            hint="Search, list, get and other tools that only read."
            options={TIERS}
            value={tiers.read}
            errors={row("read")}
            disabled={saving}
            onChange={(read) => setTier({ read })}
          />
          <TierRow
            label="Write actions"
            hint={writeHint(view)}
            options={TIERS}
            value={tiers.write}
            errors={row("write")}
            disabled={saving}
            onChange={(write) => setTier({ write })}
          />
          <TierRow
            label="Destructive actions"
            hint="Delete, purge and other tools that cannot be undone. Never automatic."
            options={STRICT_TIERS}
            value={tiers.destructive}
            errors={row("destructive")}
            disabled={saving}
            onChange={(destructive) => setTier({ destructive })}
          />
        </div>
      )}
      <TierRow
        label="New actions"
        hint={`Tools the catalog does not know, or first used after ${since ?? "you save this setting"}.`}
        options={STRICT_TIERS}
        value={newActions}
        errors={row("newActions")}
        disabled={saving}
        onChange={(strict) => onEdit({ ...settings, newActions: strict })}
      />
      <Errors {...row("form")} />
      {conflict !== null && (
        <div className="pref-errors" role="alert" data-testid="ac-conflict">
          <p className="tone-danger">{conflict}</p>
          <Button small onClick={onReload}>
            Reload
          </Button>
        </div>
      )}
      {saveFailed && (
        <FieldNote error data-testid="ac-save-failed">
          Could not save. Try again.
        </FieldNote>
      )}
      <div className="pref-acts">
        {saved && !isChanged && (
          <span className="state tone-ok" role="status" data-testid="ac-saved">
            <Icon icon={Check} size="sm" />
            Saved
          </span>
        )}
        <Button data-testid="ac-discard" disabled={!isChanged || saving} onClick={onDiscard}>
          Discard changes
        </Button>
        <Button
          kind="primary"
          data-testid="ac-save"
          busy={saving}
          disabled={!saving && !isChanged && view.configured}
          onClick={onSave}
        >
          Save
        </Button>
      </div>
    </div>
  );
}

interface FieldErrors {
  id: string;
  messages: readonly string[];
}

/**
 * Draws nothing without messages. The controls set `aria-describedby` under the same condition, so
 * they do not point at an element that is absent. The index can serve as key because the messages
 * hold no state.
 */
const Errors = ({ id, messages }: FieldErrors) =>
  messages.length > 0 && (
    <div id={id} className="pref-errors tone-danger" role="alert" data-testid={id}>
      {messages.map((message, place) => (
        <p key={place}>{message}</p>
      ))}
    </div>
  );

/**
 * `V` ties options, value and callback together: a row given `STRICT_TIERS` cannot report "auto".
 */
interface TierRowProps<V extends string> {
  label: string;
  hint: string;
  options: readonly { value: V; label: string }[];
  value: V;
  errors: FieldErrors;
  disabled: boolean;
  onChange: (value: V) => void;
}

/**
 * The errors sit inside the hint, next to the text they concern. What remains in `choice`
 * (options, value, disabled and onChange) goes to the control unchanged.
 */
const TierRow = <V extends string>({ label, hint, errors, ...choice }: TierRowProps<V>) => (
  <PreferenceRow
    label={label}
    hint={
      <>
        {hint}
        <Errors {...errors} />
      </>
    }
  >
    <SegmentedControl label={label} aria-describedby={errors.messages.length ? errors.id : undefined} {...choice} />
  </PreferenceRow>
);
