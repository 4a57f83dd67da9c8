/*
 * Holds the parts from which the sections of the bridges are built: lines for bots and rooms, a
 * form to join a room, and the outcome of the last action. They keep no state. The actions passed
 * in run one request under a string key, and the buttons compare that key with the running one to
 * see whether they are busy or held up.
 */
import { Button, Icon, IconButton, mergeClassNames } from "@core";
import { type LucideIcon, X } from "lucide-react";
import type { FormEvent, ReactNode } from "react";
import type { BridgeResult } from "./bridge-request";
import type { BridgeActions } from "./use-bridge-actions";

interface BotLineProps {
  name: string;
  agentName: string | null;
  /**
   * Only a status other than `active` is written out.
   */
  status: string;
  children?: ReactNode;
}

/** Who speaks for the workspace there. */
export const BotLine = ({ name, agentName, status, children }: BotLineProps) => (
  <div className="tie">
    <span className="strong cut">{name}</span>
    {agentName && (
      <span className="meta cut">
        answers as <span className="mono">{agentName}</span>
      </span>
    )}
    {status !== "active" && <span className="state">{status}</span>}
    {children}
  </div>
);

interface RoomLineProps {
  icon: LucideIcon;
  /** What the remove button names. */
  name: string;
  /**
   * Becomes part of the keys `test-…` and `unmap-…`, so it must be unique among the rooms that
   * share the same actions; otherwise two lines would show as busy together.
   */
  id: string;
  actions: BridgeActions;
  sendTest: () => Promise<BridgeResult>;
  remove: () => Promise<BridgeResult>;
  children: ReactNode;
}

/** However long the name is: one sees in which direction messages go. */
export const RoomName = ({ name, children }: { name: string; children: ReactNode }) => (
  <span className="grow joins-room">
    <span className="cut">{name}</span>
    <span> · {children}</span>
  </span>
);

/** A room outside that is joined to this channel. */
export const RoomLine = ({ icon, name, id, actions, sendTest, remove, children }: RoomLineProps) => (
  <li className="tie">
    <Icon icon={icon} className="mark" />
    <RoomName name={name}>{children}</RoomName>
    <Button
      kind="quiet"
      small
      busy={actions.running === `test-${id}`}
      disabled={actions.isHeldUp(`test-${id}`)}
      onClick={() => actions.run(`test-${id}`, sendTest, () => "Test message sent.")}
    >
      Send test
    </Button>
    <IconButton
      icon={X}
      size="sm"
      label={`Remove ${name}`}
      disabled={actions.running !== null}
      onClick={() => actions.run(`unmap-${id}`, remove, () => "Removed.")}
    />
  </li>
);

interface MapRoomProps {
  testId: string;
  title: string;
  /** What has to be done outside first. */
  about: string;
  submitLabel: string;
  canMap: boolean;
  actions: BridgeActions;
  /**
   * Has to run its action under the key `map`, as the button looks at that key for its busy state.
   */
  onMap: () => void;
  children: ReactNode;
}

/** Joins another room to this channel. */
export const MapRoom = (props: MapRoomProps) => {
  const { testId, title, about, submitLabel, canMap, actions, onMap, children } = props;
  const submit = (event: FormEvent) => {
    // Otherwise the browser would send the form itself and load a new page.
    event.preventDefault();
    // The button is disabled by the same condition, but a submit event that comes without it must
    // not map anything either.
    if (canMap) onMap();
  };
  return (
    <div data-testid={testId}>
      <h3 className="joins-group">{title}</h3>
      <p className="joins-text meta">{about}</p>
      <form className="join-new" onSubmit={submit}>
        {children}
        <Button type="submit" busy={actions.running === "map"} disabled={!canMap || actions.isHeldUp("map")}>
          {submitLabel}
        </Button>
      </form>
    </div>
  );
};

/** How the last action went, also for those who don't see it. */
export const ActionStatus = ({ actions: { status } }: { actions: BridgeActions }) => (
  <span className={mergeClassNames("meta joins-status", !status.isGood && "tone-danger")} role="status">
    {status.text}
  </span>
);
