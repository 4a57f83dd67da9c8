/*
 * Renders the part of the sheet for pieces that tell something: badges, chips, status cues,
 * people, agents, banners and tooltips. The specimens are fixed, with names and texts written in
 * place, and each group stands in one line under its name. The remove handlers of the chips are
 * empty, so pressing them changes nothing here. One state is kept, whether the failure banner
 * still shows.
 */
import { Check, CircleAlert, Clock, Image, WifiOff } from "lucide-react";
import { useState } from "react";
import { AgentRing, Avatar, AvatarStack } from "../avatar";
import { Banner } from "../banner";
import { Button } from "../button";
import { PickedChip } from "../chip";
import { Count } from "../count";
import { Kbd } from "../kbd";
import { StateLabel } from "../state-label";
import { type CueKind, StatusCue } from "../status-cue";
import { WaitsMark } from "../waits-mark";
import { Figure, SheetHead, WideRow } from "./sheet-row";

const CUES: CueKind[] = ["on", "ok", "err", "run", "progress", "done", "review", "blocked", "cancelled", "todo"];
/**
 * AvatarStack takes objects with a name, so the plain names are wrapped here, once for the module
 * and not on each render.
 */
const PEOPLE = ["Ines Haverkamp", "Tomasz Wrona", "Leila Farouk"].map((name) => ({ name }));

/**
 * Figures name what their props show: `done={0.6}` stands under "working, 60 %", and the same ring
 * without `done` under plain "working". The banners do not use WideRow, because they need
 * `sheet-stack` around them where WideRow would put `sheet-cell`.
 */
export function SignRows() {
  // Starts true so that the danger banner is there to be seen. Dismissing it sets false and
  // nothing sets it back, so it returns when the component is mounted anew.
  const [failed, setFailed] = useState(true);
  return (
    <>
      <SheetHead title="Says something" />
      <WideRow name="Badge">
        <Count value={3} />
        <Count value={12} max={9} />
        <Count value={100} />
        <Figure note="an agent waits">
          <WaitsMark />
        </Figure>
        <StateLabel>Guest</StateLabel>
        <StateLabel tone="attention" icon={Clock}>
          Pending
        </StateLabel>
        <StateLabel tone="working" busy>
          Working
        </StateLabel>
        <StateLabel tone="ok" icon={Check}>
          Done
        </StateLabel>
        <StateLabel tone="danger" icon={CircleAlert}>
          Failed
        </StateLabel>
      </WideRow>
      <WideRow name="Chip with an end">
        <PickedChip removeLabel="Remove scope in:#frost-alerts" onRemove={() => {}}>
          in:#frost-alerts
        </PickedChip>
        <PickedChip onRemove={() => {}}>
          <Avatar name="Maximiliane von Oertzen-Brandt" size="tiny" />
          Maximiliane von Oertzen-Brandt
        </PickedChip>
        <PickedChip icon={Image} detail="84 KB" onRemove={() => {}}>
          night-14.png
        </PickedChip>
      </WideRow>
      <WideRow name="Status cue">
        {CUES.map((kind) => (
          <Figure note={kind === "todo" ? "todo, idle, off" : kind} key={kind}>
            <StatusCue kind={kind} label={kind} />
          </Figure>
        ))}
      </WideRow>
      <WideRow name="Person">
        <Avatar name="Ines Haverkamp" />
        <Figure note="online">
          <Avatar name="Jonas Ebert" online />
        </Figure>
        <Figure note="small">
          <Avatar name="Tomasz Wrona" size="sm" />
        </Figure>
        <Figure note="together">
          <AvatarStack people={PEOPLE} />
        </Figure>
      </WideRow>
      <WideRow name="Agent">
        <Figure note="ready">
          <AgentRing name="almanac" />
        </Figure>
        <Figure note="working, 60 %">
          <AgentRing name="almanac" state="working" done={0.6} />
        </Figure>
        <Figure note="working">
          <AgentRing name="almanac" state="working" />
        </Figure>
        <Figure note="waits for you">
          <AgentRing name="almanac" state="waits" />
        </Figure>
        <Figure note="off">
          <AgentRing name="almanac" state="off" />
        </Figure>
        <Figure note="small">
          <AgentRing name="almanac" size="sm" />
        </Figure>
        <AgentRing name="almanac" size="sm" state="waits" />
      </WideRow>
      <div className="sheet-row wide">
        <span className="sheet-name">Banner</span>
        <span className="sheet-stack">
          <Banner icon={WifiOff}>You are offline. What you send goes out when the connection is back.</Banner>
          <Banner tone="waits" action={<Button small>Show</Button>}>
            dispatch waits for your approval in <b className="strong">#frost-alerts</b>.
          </Banner>
          {failed && (
            <Banner tone="danger" action={<Button small>Retry</Button>} onDismiss={() => setFailed(false)}>
              Could not save the schedule: the server did not answer.
            </Banner>
          )}
        </span>
      </div>
      <WideRow name="Tooltip">
        <span className="tq-tooltip">Pin to top</span>
        <span className="tq-tooltip">
          Back<Kbd>Alt+←</Kbd>
        </span>
        <span className="tq-tooltip">moselle-north-slope-rollout-spring-planning</span>
      </WideRow>
    </>
  );
}
