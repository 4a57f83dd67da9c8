/*
 * Sets up a trigger that runs a chosen flow for matching messages in a channel, then shows the
 * runs of that trigger. The dialog shows the form until something has been created, and the runs
 * panel from then on. Choosing a flow loads what it discloses, and only a tick given for that flow
 * makes the form ready. The form reports upwards while it is creating, which holds the dialog. The
 * objective is kept as a draft under a key made from the message.
 */
import {
  ADMIN_CHANNELS,
  Busy,
  Button,
  Dialog,
  DialogError,
  dropKeptText,
  Field,
  fetchShared,
  Labelled,
  Select,
  TextArea,
  useKeptText,
  useLoaded,
  useWrites,
} from "@core";
import { Workflow } from "lucide-react";
import { type FormEvent, useState } from "react";
import type { ChannelMessage } from "../../../channels";
import { createFlowTrigger, listAutomatableFlows, readFlowForConsent } from "./automation-client";
import { AutomationRunsPanel } from "./automation-runs-panel";
import { FlowConsentCard } from "./flow-consent-card";
import { automationTriggerName, CONTAINS_FILTER_MAX, defaultContainsFilter, OBJECTIVE_MAX } from "./trigger-request";
import "./automation.css";

export interface AutomateEventDialogProps {
  channelSlug: string;
  message: ChannelMessage;
  onClose: () => void;
}

interface Created {
  id: string;
  flowId: string;
  enabled: boolean;
}

/**
 * The dialog and its form must use the same key, since one drops the text that the other keeps. A
 * message with the id "m1" gives "automate:m1", so drafts for different messages stay apart.
 */
const objectiveFor = ({ id }: ChannelMessage) => `automate:${id}`;

/** Lets a workflow run for every message like this one, once somebody has seen what it does. */
export function AutomateEventDialog({ channelSlug, message, ...props }: AutomateEventDialogProps) {
  const [created, setCreated] = useState<Created | null>(null);
  const [isCreating, setCreating] = useState(false);
  // Cancel, Done, deleting the automation and closing the dialog itself all come through here, so
  // the draft outlives only a dialog that goes away without being closed.
  const onClose = () => {
    dropKeptText(objectiveFor(message));
    props.onClose();
  };
  return (
    <Dialog
      icon={Workflow}
      title="Automate this event"
      className="automate-dialog"
      isHeld={isCreating}
      onClose={onClose}
    >
      {created ? (
        <>
          <div className="automate-body dialog-words">
            <p data-testid="automation-created">
              {`Automation created for new messages in #${channelSlug}. Only messages from people start it.`}
            </p>
            <AutomationRunsPanel
              flowId={created.flowId}
              hookId={created.id}
              channelSlug={channelSlug}
              enabled={created.enabled}
              onEnabledChange={(enabled) => setCreated({ ...created, enabled })}
              onDeleted={onClose}
            />
          </div>
          <div className="dialog-acts">
            <Button kind="primary" data-autofocus autoFocus onClick={onClose}>
              Done
            </Button>
          </div>
        </>
      ) : (
        <AutomationForm
          channelSlug={channelSlug}
          message={message}
          onBusy={setCreating}
          onCreated={(id, flowId) => setCreated({ id, flowId, enabled: true })}
          onClose={onClose}
        />
      )}
    </Dialog>
  );
}

interface AutomationFormProps {
  channelSlug: string;
  message: ChannelMessage;
  onBusy: (isBusy: boolean) => void;
  onCreated: (id: string, flowId: string) => void;
  onClose: () => void;
}

function AutomationForm({ channelSlug, message, onBusy, onCreated, onClose }: AutomationFormProps) {
  const flows = useLoaded("all", listAutomatableFlows);
  const [flowId, setFlowId] = useState("");
  // There is nothing to read until a flow is chosen, so the key is null until then.
  const consent = useLoaded(flowId || null, readFlowForConsent);
  const [objective, setObjective, endObjective] = useKeptText(objectiveFor(message));
  const [filter, setFilter] = useState(() => defaultContainsFilter(message.content));
  const [isAgreed, setAgreed] = useState(false);
  const { error, running, write, clearError } = useWrites();

  const isCreating = running();
  // The flow is looked up in the current list each time. If a newer list no longer has it, the
  // form stops being ready.
  const flow = flows.value?.find(({ id }) => id === flowId);
  const info = consent.value;
  // A filter of spaces alone does not count, so an automation cannot be created here without words
  // to look for. The objective may stay empty.
  const isReady = Boolean(flow && info && isAgreed && !isCreating && filter.trim());

  const choose = (id: string) => {
    setFlowId(id);
    // The tick was given for what the former flow discloses, so it must not carry over to another
    // one.
    setAgreed(false);
    clearError();
  };
  const create = async (event: FormEvent) => {
    event.preventDefault();
    // The submit button is not marked disabled while creating, so a second submit could arrive;
    // isReady is false by then and turns it away.
    if (!flow || !info || !isReady) return;
    onBusy(true);
    await write(
      "create",
      async () => {
        // The dialog knows the channel only by its slug, but the trigger needs its id. A failed
        // read becomes an empty list and so ends in the same message as a channel that is not
        // found.
        const channels = await fetchShared(ADMIN_CHANNELS, "all").catch(() => []);
        const channel = channels.find(({ slug }) => slug === channelSlug);
        if (!channel) throw new Error("Could not find this channel. Reload and try again.");
        // The hash and the disclosure come from the same read that filled the consent card, so
        // what is sent is what the user has agreed to.
        return createFlowTrigger(flow.id, {
          ...{ channelId: channel.id, name: automationTriggerName(flow.name, channelSlug), objective },
          ...{ contentContains: filter, specHash: info.specHash, disclosure: info.disclosure },
        });
      },
      (id) => {
        // The draft has served its purpose once the trigger exists. After a failure this does not
        // run, so the text is still there for another try.
        endObjective();
        onCreated(id, flow.id);
      },
    );
    onBusy(false);
  };

  const known = flows.value ?? [];
  // Loading is mentioned only while there is no list yet; during a later read the flows already
  // known stay on offer.
  const placeholder =
    flows.loading && !flows.value ? "Loading flows…" : known.length > 0 ? "Choose a flow" : "No active flows available";
  return (
    <form onSubmit={(event) => void create(event)}>
      <div className="automate-body scroll">
        <div className="dialog-fields">
          <p>{`Run a flow every time a matching message is posted in #${channelSlug}. Messages from agents and connectors never start it.`}</p>
          <Labelled
            label="Flow"
            note="Only active flows of first-party agents are listed. Installed app agents can never be triggered by events."
          >
            <Select
              data-autofocus
              disabled={isCreating}
              options={[
                { value: "", label: placeholder },
                ...known.map(({ id, name, agentName }) => ({ value: id, label: `${name} (${agentName})` })),
              ]}
              value={flowId}
              onChange={choose}
            />
          </Labelled>
          <Labelled label="Objective">
            <TextArea
              rows={3}
              maxLength={OBJECTIVE_MAX}
              placeholder="What should the flow do with each matching message?"
              value={objective}
              onChange={({ target }) => setObjective(target.value)}
            />
          </Labelled>
          <div className="labelled">
            <span className="automate-name">Trigger</span>
            <p className="automate-fixed">{`New message in #${channelSlug} from a person`}</p>
          </div>
          <Labelled label="Only when the message contains">
            <Field maxLength={CONTAINS_FILTER_MAX} value={filter} onChange={({ target }) => setFilter(target.value)} />
          </Labelled>
          {flowId && consent.loading && !info && (
            <p className="meta">
              <Busy /> Reading the flow…
            </p>
          )}
        </div>
        {info && <FlowConsentCard disclosure={info.disclosure} checked={isAgreed} onChange={setAgreed} />}
      </div>
      <DialogError>{error ?? consent.error ?? flows.error}</DialogError>
      <div className="dialog-acts">
        <Button disabled={isCreating} onClick={onClose}>
          Cancel
        </Button>
        <Button kind="primary" type="submit" disabled={!isReady && !isCreating} busy={isCreating}>
          Create automation
        </Button>
      </div>
    </form>
  );
}
