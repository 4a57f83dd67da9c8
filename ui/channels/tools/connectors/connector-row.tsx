/*
 * Draws one connector as a head with a toggle, a test button and a switch, and puts its details
 * below while the row is open. The parent holds which row is open, which was tested last and
 * whether a change is under way; the row keeps only the outcome of its own test and whether it was
 * ever open. The first opening starts the load of the logs, and a finished test loads them again.
 */
import { Button, Icon, type Loaded, SHORT_DAY_TIME, StateLabel, Switch, timeText, useLoaded } from "@core";
import { Check, ChevronDown, ChevronRight, X } from "lucide-react";
import { useState } from "react";
import { type Connector, type ConnectorLogs, connectorKind, type TestOutcome } from "./connector";
import { ConnectorDetails } from "./connector-details";
import { fetchConnectorLogs, testConnector } from "./connectors-client";

interface ConnectorRowProps {
  slug: string;
  connector: Connector;
  isOpen: boolean;
  onToggle: () => void;
  /** Whether it is the one that was tested last. */
  isTested: boolean;
  onTest: () => void;
  /** Its engine counts deliveries; a test is one. */
  onDelivered: () => void;
  /** While a change of it is under way. */
  busy: boolean;
  onSwitch: (enabled: boolean) => void;
  onDelete: () => void;
}

/** A connector, and below it how its last test went and what it has delivered. */
export function ConnectorRow(props: ConnectorRowProps) {
  const { slug, connector, isOpen, busy } = props;
  const { id, name, enabled, success_count, error_count, last_used_at } = connector;
  const { icon, label } = connectorKind(connector.type);
  const [wasOpened, setWasOpened] = useState(isOpen);
  // Set while rendering, so React renders again at once with the id as the key. It never goes back
  // to false, so closing the row does not give up the logs.
  if (isOpen && !wasOpened) setWasOpened(true);
  const logs: Loaded<ConnectorLogs> = useLoaded(wasOpened ? id : null, (_, signal) =>
    fetchConnectorLogs(slug, id, signal),
  );
  const [outcome, setOutcome] = useState<TestOutcome | "running" | null>(null);

  // The parent hears of the test first, so the outcome in another row can go while this one runs.
  // testConnector turns a failed request into an outcome, so the steps after it run for a bad test
  // too.
  const test = async () => {
    props.onTest();
    setOutcome("running");
    setOutcome(await testConnector(slug, id));
    props.onDelivered();
    // A row that was never opened has no logs on show to bring up to date.
    if (wasOpened) void logs.reload();
  };

  return (
    <article className="plug" aria-label={name}>
      <div className="plug-head">
        <button type="button" className="plug-open" aria-expanded={isOpen} onClick={props.onToggle}>
          <Icon icon={icon} className="mark" />
          <span className="item-body">
            <span className="acts">
              <span className="strong cut">{name}</span>
              <span className="state">{label}</span>
              <Icon icon={isOpen ? ChevronDown : ChevronRight} size="sm" className="faint" />
            </span>
            <span className="meta">
              {success_count} ok / {error_count} err
              {last_used_at && ` · last: ${timeText(SHORT_DAY_TIME, last_used_at)}`}
            </span>
          </span>
        </button>
        <Button kind="quiet" small title="Test connector" busy={outcome === "running"} onClick={() => void test()}>
          Test
        </Button>
        <Switch label={name} checked={enabled} disabled={busy} onChange={props.onSwitch} />
      </div>
      {props.isTested && outcome && outcome !== "running" && (
        <p className="joins-text" role="status">
          <StateLabel tone={outcome.isGood ? "ok" : "danger"} icon={outcome.isGood ? Check : X}>
            {outcome.text}
          </StateLabel>
        </p>
      )}
      {isOpen && <ConnectorDetails connector={connector} logs={logs} busy={busy} onDelete={props.onDelete} />}
    </article>
  );
}
