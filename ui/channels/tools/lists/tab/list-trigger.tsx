/*
 * Shows a button that opens a popover for choosing the agent to run when an item changes. The
 * panel offers the agents that useOwnAgents gives for the channel, writes the choice with
 * setListTrigger and, once that has succeeded, hands the new id up through onChange. The choice on
 * show is read from the list prop, so it moves only when the owner passes a changed list back
 * down.
 */
import { Button, FieldNote, Labelled, Popover, Select, useMenuButton, useWrites } from "@core";
import { useState } from "react";
import type { ChannelMember } from "../../../record";
import { useOwnAgents } from "../../external-agents/use-own-agents";
import { type ChannelList, type ListPlace, setListTrigger } from "../record";
import "./tab.css";

export interface ListTriggerProps {
  place: ListPlace;
  list: ChannelList;
  members: readonly ChannelMember[];
  onChange: (agentId: string | null) => void;
}

/**
 * The empty string stands for no agent, since the select works with strings; choose turns it back
 * into null.
 */
const NONE = { value: "", label: "— None —" };

/** Which agent runs when an item of the list changes. */
export function ListTrigger(props: ListTriggerProps) {
  const { button, menu } = useMenuButton();
  const isOn = Boolean(props.list.triggerAgentId);
  return (
    <>
      <Button kind="quiet" small className="list-trigger" aria-pressed={isOn} {...button}>
        {isOn ? "Trigger · on" : "Trigger"}
      </Button>
      {menu && (
        <Popover {...menu} label="Trigger" className="list-trigger-panel">
          <TriggerPanel {...props} />
        </Popover>
      )}
    </>
  );
}

function TriggerPanel({ place, list, members, onChange }: ListTriggerProps) {
  const { error, running, write } = useWrites();
  // Lives as long as the panel is mounted, so opening the popover again starts without an old
  // note.
  const [saved, setSaved] = useState<string | null>(null);
  const chosenId = list.triggerAgentId ?? "";
  const agents = useOwnAgents(place.channelSlug, members).map(({ member_id, name }) => ({
    value: member_id,
    label: name,
  }));
  // One that has left stays chosen until something else is: else it could not be taken away.
  const isGone = chosenId !== "" && !agents.some(({ value }) => value === chosenId);
  const choices = isGone ? [...agents, { value: chosenId, label: "No longer in this channel" }] : agents;
  const choose = (chosen: string) => {
    const agentId = chosen || null;
    // The note of an earlier success goes before the new write starts, or it could be taken for
    // the answer to this one.
    setSaved(null);
    void write(
      "trigger",
      () => setListTrigger(place, agentId),
      () => {
        onChange(agentId);
        setSaved(agentId ? "Trigger saved" : "Trigger cleared");
      },
    );
  };
  return (
    <>
      <Labelled label="On item change, run:">
        {choices.length === 0 ? (
          <p className="faint">No agents in this channel</p>
        ) : (
          <Select value={chosenId} options={[NONE, ...choices]} disabled={running()} onChange={choose} />
        )}
      </Labelled>
      <div role="status">{(error || saved) && <FieldNote error={Boolean(error)}>{error ?? saved}</FieldNote>}</div>
    </>
  );
}
