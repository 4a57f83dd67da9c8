/*
 * Renders the opened part of a connector: its address or target, the totals and entries of its
 * deliveries, and a delete button. It holds no state; the logs come in as a Loaded value, whose
 * own reload serves the refresh button, and deleting is left to the owner.
 */
import { Button, CopyLine, dateFormat, FieldNote, Icon, IconButton, type Loaded, textOf, timeText } from "@core";
import { Check, Minus, RefreshCw, X } from "lucide-react";
import { type Connector, type ConnectorLogEntry, type ConnectorLogs, inboundAddress } from "./connector";

interface ConnectorDetailsProps {
  connector: Connector;
  logs: Loaded<ConnectorLogs>;
  /**
   * Concerns the delete button only; the refresh button follows logs.loading.
   */
  busy: boolean;
  onDelete: () => void;
}

/** Where a connector leads, and what it has delivered lately. */
export const ConnectorDetails = ({ connector, logs, busy, onDelete }: ConnectorDetailsProps) => (
  <div className="plug-more">
    <Leads connector={connector} />
    {logs.error && <FieldNote error>{logs.error}</FieldNote>}
    <Deliveries logs={logs} />
    <Button kind="danger" small busy={busy} onClick={onDelete}>
      Delete
    </Button>
  </div>
);

/**
 * Takes plain text only, so callers turn config values into strings first.
 */
const Fact = ({ name, children }: { name: string; children: string }) => (
  <p className="plug-fact">
    <span className="faint">{name}</span> <span>{children}</span>
  </p>
);

/**
 * The kind decides what is shown, and config is read defensively because its values are untyped.
 * An api without a base URL, or an outbound webhook without a URL, shows nothing.
 */
function Leads({ connector }: { connector: Connector }) {
  const { type, config } = connector;
  if (type === "inbound_webhook")
    return (
      <div>
        <span className="faint">Webhook URL:</span>
        <CopyLine text={inboundAddress(connector)} label="Copy webhook URL" />
      </div>
    );
  // False for other kinds, which lets them fall through to the outbound case.
  const baseUrl = type === "api" && textOf(config["baseUrl"]);
  if (baseUrl)
    return (
      <div>
        <Fact name="Base URL:">{baseUrl}</Fact>
        <Fact name="Auth:">{textOf(config["authType"]) ?? "none"}</Fact>
      </div>
    );
  const url = type === "outbound_webhook" && textOf(config["url"]);
  // Anything but an array counts as no events, which also leaves out the "Events:" line.
  const events = Array.isArray(config["events"]) ? config["events"] : [];
  if (!url) return null;
  return (
    <div>
      <Fact name="Target:">{url}</Fact>
      {events.length > 0 && <Fact name="Events:">{events.join(", ")}</Fact>}
    </div>
  );
}

function Deliveries({ logs }: { logs: Loaded<ConnectorLogs> }) {
  // Before the first answer there are neither stats nor entries, and only the refresh button is
  // left on the line.
  const { stats, logs: entries = [] } = logs.value ?? {};
  // Tested for being a number rather than for truth, so an average of 0 still shows as "avg 0ms"
  // and a missing one shows nothing; 12.6 becomes "avg 13ms".
  const average = stats?.avg_duration_ms;
  return (
    <div>
      <div className="plug-line">
        {stats && (
          <>
            <span>Total: {stats.total}</span>
            <span className="tone-ok">{stats.success_count} ok</span>
            <span className="tone-danger">{stats.failed_count} failed</span>
            {typeof average === "number" && <span className="faint">avg {Math.round(average)}ms</span>}
          </>
        )}
        <span className="grow" />
        <IconButton icon={RefreshCw} size="sm" label="Refresh" busy={logs.loading} onClick={() => void logs.reload()} />
      </div>
      {entries.length > 0 && (
        // biome-ignore lint/a11y/noNoninteractiveTabindex: it scrolls, also from the keyboard
        <ul className="plug-log scroll" tabIndex={0} aria-label="Deliveries">
          {entries.map((entry) => (
            <Delivery key={entry.id} entry={entry} />
          ))}
        </ul>
      )}
    </div>
  );
}

const CLOCK = dateFormat("en-US", { hour: "2-digit", minute: "2-digit" });

/**
 * Only the statuses with a mark of their own; Delivery handles the rest.
 */
const MARKS = {
  success: { icon: Check, tone: "tone-ok", name: "Success" },
  failed: { icon: X, tone: "tone-danger", name: "Failed" },
};

function Delivery({ entry }: { entry: ConnectorLogEntry }) {
  // A code from 400 up is shown as an error, so 404 is red and 302 is not; a null code leaves its
  // place blank. The duration is tested by type, which keeps a 0 visible.
  const { status, direction, method, status_code: code, duration_ms: ms, error } = entry;
  // The comparison narrows status to the keys of MARKS. Any other status gets a dash, with its own
  // text as the label.
  const { icon, tone, name } =
    status === "success" || status === "failed" ? MARKS[status] : { icon: Minus, tone: "faint", name: status };
  return (
    <li>
      <Icon icon={icon} size="sm" className={tone} label={name} />
      <span>{direction}</span>
      <span>{method}</span>
      <span className={code && code >= 400 ? "tone-danger" : "tone-ok"}>{code}</span>
      <span>{typeof ms === "number" && `${ms}ms`}</span>
      <span className="tone-danger cut" title={error ?? undefined}>
        {error}
      </span>
      <time className="faint">{timeText(CLOCK, entry.created_at)}</time>
    </li>
  );
}
