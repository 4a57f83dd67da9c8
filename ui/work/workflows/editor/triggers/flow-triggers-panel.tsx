/*
 * Lists the channel events that start a flow and lets the user add, delete, follow and re-consent
 * to them. Triggers come from the flow and their consent from the hooks of their channels;
 * `loadTriggers` joins the two by id. The panel owns the loaded data, the writes and which row is
 * open, while rows and form report back through callbacks. A successful write is followed by a
 * reload instead of a local edit, so the list shows what the engine has.
 */
import {
  ADMIN_CHANNELS,
  Button,
  Field,
  IconButton,
  keepComposedEnter,
  Select,
  StateLabel,
  useKeptFocus,
  useKeptText,
  useLatest,
  useLoaded,
  useWrites,
} from "@core";
import { History } from "lucide-react";
import { type FormEvent, useEffect, useState } from "react";
import {
  AutomationRunsPanel,
  addFlowTrigger,
  deleteFlowTrigger,
  type FlowTrigger,
  listChannelHooks,
  listFlowTriggers,
  type ParsedChannelHook,
  TRIGGER_EVENT_LABELS,
  triggerEventLabel,
} from "../../automation";
import { PanelFailure } from "../fields/panel-failure";
import { RemoveButton } from "../fields/remove-button";
import { TriggerReconsentCard } from "./trigger-reconsent-card";

/** The triggers of a flow, and what their channels keep of them. */
async function loadTriggers(flowId: string, signal: AbortSignal) {
  // Has to come first, because the triggers tell which channels to ask for hooks.
  const { triggers, events } = await listFlowTriggers(flowId, signal);
  // A missing slug becomes an empty array, which `flatMap` drops, and the set removes repeats: two
  // triggers in "frost" and one without a slug lead to a single read.
  const slugs = new Set(triggers.flatMap(({ channel_slug: slug }) => slug || []));
  const hooks = await Promise.all([...slugs].map((slug) => listChannelHooks(slug, signal)));
  // Merges the maps of the channels into one from hook id to hook. A trigger has the same id as
  // its hook, so the panel can look it up directly.
  return { triggers, events, hooks: new Map(hooks.flatMap((known) => [...known])) };
}

export interface FlowTriggersPanelProps {
  flowId: string;
  flowActive: boolean;
  /** Told how many triggers there are, after every load. */
  onChange?: (count: number) => void;
}

/** What happens in channels and starts a flow. */
export function FlowTriggersPanel({ flowId, flowActive, onChange }: FlowTriggersPanelProps) {
  const panel = useKeptFocus<HTMLDivElement>();
  const loaded = useLoaded(flowId, loadTriggers, { failure: "Failed to load triggers" });
  // Writes are told apart by key: the trigger's id for a deletion, "add" for the form. Each button
  // thus shows as busy for its own write alone.
  const { error, running, write } = useWrites();
  // Holds an id and not a flag per row, so opening the review of one trigger closes that of
  // another. `followed` works likewise, and independently of this one.
  const [reviewed, setReviewed] = useState<string | null>(null);
  const [followed, setFollowed] = useState<string | null>(null);
  // All of these have to cope with the time before the first load. `triggers` stays undefined
  // then, which the code below tells apart from an empty list.
  const { triggers, hooks, events = [] } = loaded.value ?? {};
  const reload = (options?: { quiet: boolean }) => void loaded.reload(options);

  // Kept in a ref so that a parent passing a new function at each render doesn't set off the
  // effect. It depends on `triggers` alone.
  const tell = useLatest(onChange);
  useEffect(() => {
    if (triggers) tell.current?.(triggers.length);
  }, [triggers]);

  return (
    <div ref={panel} className="flow-panel">
      {!flowActive && (
        <p className="meta tone-attention">
          Triggers only run the flow while its status is <b>Active</b>.
        </p>
      )}
      {!triggers && loaded.loading && <StateLabel busy>Loading triggers…</StateLabel>}
      {triggers?.length === 0 && (
        <p className="meta">
          No event triggers yet — bind this flow to a channel event below (e.g. run it on every new message, or when a
          task completes). Inbound webhooks post a message, so they fire the “New message” event too.
        </p>
      )}
      {triggers && triggers.length > 0 && (
        <ul aria-label="Event triggers">
          {triggers.map((trigger) => (
            <TriggerItem
              key={trigger.id}
              flowId={flowId}
              trigger={trigger}
              hook={hooks?.get(trigger.id)}
              isReviewed={trigger.id === reviewed}
              onReview={(isOpen) => setReviewed(isOpen ? trigger.id : null)}
              isFollowed={trigger.id === followed}
              onFollow={(isOpen) => setFollowed(isOpen ? trigger.id : null)}
              isDeleting={running(trigger.id)}
              onDelete={() =>
                void write(
                  trigger.id,
                  () => deleteFlowTrigger(flowId, trigger.id),
                  () => reload(),
                )
              }
              onChanged={reload}
            />
          ))}
        </ul>
      )}
      <TriggerForm
        flowId={flowId}
        events={events.length > 0 ? events : [...TRIGGER_EVENT_LABELS.keys()]}
        isAdding={running("add")}
        onAdd={(trigger, onDone) =>
          void write(
            "add",
            async () => {
              // Thrown inside the write, so that it ends up in `error` and is shown below the form
              // like a refusal by the engine.
              if (!trigger.channel_id) throw new Error("Pick a channel.");
              return addFlowTrigger(flowId, trigger);
            },
            () => {
              // Runs after a success alone, so the prefix that was typed is still there when
              // adding fails.
              onDone();
              reload();
            },
          )
        }
      />
      <PanelFailure error={error} loaded={loaded} />
    </div>
  );
}

interface TriggerItemProps {
  flowId: string;
  trigger: FlowTrigger;
  /** Absent where its channel could not be read. */
  hook: ParsedChannelHook | undefined;
  isReviewed: boolean;
  onReview: (isOpen: boolean) => void;
  isFollowed: boolean;
  onFollow: (isOpen: boolean) => void;
  isDeleting: boolean;
  onDelete: () => void;
  /**
   * `quiet` is passed after a failed re-consent, when the card stays open with its message while
   * the list is read again.
   */
  onChanged: (options?: { quiet: boolean }) => void;
}

function TriggerItem(props: TriggerItemProps) {
  const { flowId, trigger, hook, isReviewed, onReview, isFollowed, onFollow, isDeleting, onDelete, onChanged } = props;
  const { id, event, channel_slug: slug, enabled } = trigger;
  // Without a hook the consent is unknown, and the trigger isn't marked. Just a hook that was read
  // and lacks consent asks for review.
  const needsReview = hook && !hook.consented;
  return (
    <li>
      <div className="flow-bound">
        <div className="grow">
          <div className="acts">
            <span className="cut">{triggerEventLabel(event)}</span>
            {needsReview && (
              <StateLabel tone="attention" data-testid="needs-review">
                Needs review
              </StateLabel>
            )}
          </div>
          <div className="meta cut">
            in #{trigger.channel_name || slug || trigger.channel_id}
            {!enabled && " · paused"}
          </div>
          {needsReview && (
            <Button
              small
              aria-expanded={isReviewed}
              data-testid="review-reconsent"
              onClick={() => onReview(!isReviewed)}
            >
              Review &amp; re-consent
            </Button>
          )}
        </div>
        {slug && (
          <IconButton
            icon={History}
            size="sm"
            label="Runs, pause and resume"
            aria-expanded={isFollowed}
            onClick={() => onFollow(!isFollowed)}
          />
        )}
        <RemoveButton label="Delete trigger" busy={isDeleting} onRemove={onDelete} />
      </div>
      {needsReview && isReviewed && (
        <TriggerReconsentCard
          flowId={flowId}
          trigger={trigger}
          meta={hook}
          onDone={() => {
            // Closes the card before reloading, as the trigger it was opened for has been replaced
            // by a copy with another id.
            onReview(false);
            onChanged();
          }}
          onFailed={() => onChanged({ quiet: true })}
          onCancel={() => onReview(false)}
        />
      )}
      {slug && isFollowed && (
        <AutomationRunsPanel
          flowId={flowId}
          hookId={id}
          channelSlug={slug}
          enabled={enabled}
          onEnabledChange={() => onChanged()}
          onDeleted={() => {
            // The followed trigger is gone, so its id is forgotten before the list is read again.
            onFollow(false);
            onChanged();
          }}
        />
      )}
    </li>
  );
}

interface NewTrigger {
  channel_id: string;
  event: string;
  /**
   * Left out when there is no prefix, and not sent as an empty text.
   */
  message?: string;
}

interface TriggerFormProps {
  flowId: string;
  events: readonly string[];
  isAdding: boolean;
  /** `onDone` follows a success. */
  onAdd: (trigger: NewTrigger, onDone: () => void) => void;
}

function TriggerForm({ flowId, events, isAdding, onAdd }: TriggerFormProps) {
  const channels = useLoaded("all", ADMIN_CHANNELS);
  const [event, setEvent] = useState("post_message");
  // Null until the user picks a channel. Until then `channelId` follows the first known one, so no
  // effect is needed to set a default once the channels have loaded.
  const [chosen, setChosen] = useState<string | null>(null);
  // Kept under the flow's id, so that flows don't share a draft. `endPrefix` is handed to `onAdd`
  // to end it after a success.
  const [prefix, setPrefix, endPrefix] = useKeptText(`flow-trigger:${flowId}`);
  const known = channels.value ?? [];
  const channelId = chosen ?? known[0]?.id ?? "";
  // Stands below the hooks, which must run in the same order at each render. While the channels
  // load it returns false, which renders nothing.
  if (known.length === 0) return !channels.loading && <p className="meta">No channels available to bind to.</p>;
  const submit = (submitted: FormEvent) => {
    submitted.preventDefault();
    // A prefix of two blanks becomes an empty text, which is falsy, so the spread below adds no
    // `message`.
    const message = prefix.trim();
    onAdd({ channel_id: channelId, event, ...(message && { message }) }, endPrefix);
  };
  return (
    <form className="flow-adding" onSubmit={submit} onKeyDown={keepComposedEnter}>
      <div className="acts">
        <Select
          aria-label="Event"
          options={events.map((key) => ({ value: key, label: triggerEventLabel(key) }))}
          value={event}
          onChange={setEvent}
        />
        <Select
          aria-label="Channel"
          options={known.map(({ id, name, slug }) => ({ value: id, label: `#${name || slug}` }))}
          value={channelId}
          onChange={setChosen}
        />
      </div>
      <Field
        aria-label="Prefix"
        placeholder="Optional prefix prepended to the trigger message — optional"
        maxLength={2000}
        value={prefix}
        onChange={({ target }) => setPrefix(target.value)}
      />
      <Button small type="submit" busy={isAdding}>
        Add trigger
      </Button>
    </form>
  );
}
