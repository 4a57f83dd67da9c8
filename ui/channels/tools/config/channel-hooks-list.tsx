/*
 * Lists a channel's hooks, each with a switch, and shows statistics and executions under the one
 * that is open. The log part is mounted only while its hook is open, so a log is not requested
 * before somebody looks at it. Switching and retrying go through one shared `writes`, kept apart
 * by key, and a failure of either appears in the banner above the list.
 */
import {
  Banner,
  Button,
  EmptyState,
  formatMessageTime,
  Icon,
  ListStates,
  mergeClassNames,
  Switch,
  useLoaded,
  useWrites,
  type Writes,
} from "@core";
import { Check, ChevronDown, ChevronRight, Minus, Webhook, X } from "lucide-react";
import { useState } from "react";
import {
  type ChannelHook,
  HOOK_LOGS,
  type HookLogEntry,
  loadChannelHooks,
  retryHook,
  setChannelHookEnabled,
} from "../../hooks/channel-hooks";
import { useChanges } from "../frame";

/** What the channel's events set off, each with its latest executions. */
export function ChannelHooksList({ channelSlug: slug, changes }: { channelSlug: string; changes: number }) {
  const loaded = useLoaded(slug, loadChannelHooks);
  useChanges(changes, () => void loaded.reload({ quiet: true }));
  // A single id for the whole list, so opening one hook closes the one before.
  const [openId, setOpenId] = useState<string | null>(null);
  const writes = useWrites();

  // The list is changed in the last callback, after the engine has agreed. A refused switch
  // therefore keeps its position and needs no undoing.
  const setEnabled = (id: string, enabled: boolean) =>
    writes.write(
      id,
      () => setChannelHookEnabled(slug, id, enabled),
      () => loaded.change((hooks) => hooks.map((hook) => (hook.id === id ? { ...hook, enabled } : hook))),
    );
  return (
    <>
      {writes.error && <Banner tone="danger">{writes.error}</Banner>}
      <ListStates
        loaded={loaded}
        isEmpty={loaded.value?.length === 0}
        empty={
          <EmptyState icon={Webhook} title="No hooks configured.">
            Add hooks via the API or orchestrator to automate channel events.
          </EmptyState>
        }
      >
        <ul>
          {loaded.value?.map((hook) => (
            <li key={hook.id} className="config-hook">
              <HookHead
                hook={hook}
                isOpen={hook.id === openId}
                isBusy={writes.running(hook.id)}
                onToggle={() => setOpenId(hook.id === openId ? null : hook.id)}
                onChange={(enabled) => void setEnabled(hook.id, enabled)}
              />
              {hook.id === openId && <HookLogs slug={slug} id={hook.id} writes={writes} />}
            </li>
          ))}
        </ul>
      </ListStates>
    </>
  );
}

interface HookHeadProps {
  hook: ChannelHook;
  isOpen: boolean;
  /**
   * Disables the switch only; the log can still be opened and closed during a write.
   */
  isBusy: boolean;
  onToggle: () => void;
  onChange: (enabled: boolean) => void;
}

/**
 * The switch stands beside the button rather than in it: a button may not contain other controls,
 * and a click on the switch must not open the log.
 */
const HookHead = ({ hook, isOpen, isBusy, onToggle, onChange }: HookHeadProps) => (
  <header className="config-hook-head">
    <button type="button" className="config-hook-open" aria-expanded={isOpen} onClick={onToggle}>
      <span className="mark">
        <Icon icon={isOpen ? ChevronDown : ChevronRight} />
      </span>
      <span className="config-hook-name">
        <b className="cut">{hook.name}</b>
        <span className="meta mono">{hook.event}</span>
        <span className="meta mono">{hook.action_type}</span>
      </span>
    </button>
    <Switch label={hook.name} checked={hook.enabled} disabled={isBusy} onChange={onChange} />
  </header>
);

function HookLogs({ slug, id, writes }: { slug: string; id: string; writes: Writes }) {
  // Reopening a hook shows the log that was loaded before, without asking the engine again.
  const { value, error, loading, reload } = useLoaded({ slug, id }, HOOK_LOGS);
  // The defaults make a log that is still loading look empty. That is why the markup checks
  // `value` before the length; otherwise "No execution history yet." would appear during loading.
  const { logs = [], stats } = value ?? {};
  // Differs from the key of the switch: for hook "h1" the switch writes under "h1" and this under
  // "h1 retry", so neither makes the other look busy.
  const key = `${id} retry`;
  const retry = () =>
    void writes.write(
      key,
      () => retryHook(slug, id),
      () => void reload({ quiet: true }),
    );
  return (
    <div className="config-hook-more">
      {stats && (
        <div className="config-hook-stats">
          <span>Total: {stats.total}</span>
          <span className="tone-ok">{stats.succeeded} ok</span>
          <span className="tone-danger">{stats.failed} failed</span>
          <span className="faint">{stats.skipped} skipped</span>
          {stats.averageMs !== undefined && <span className="faint">avg {Math.round(stats.averageMs)}ms</span>}
          <span className="grow" />
          <Button small busy={writes.running(key)} onClick={retry}>
            Retry last
          </Button>
        </div>
      )}
      {error ? (
        <p className="tone-danger" role="alert">
          {error}{" "}
          <Button kind="quiet" small busy={loading} onClick={() => void reload()}>
            Retry
          </Button>
        </p>
      ) : !value ? (
        <p className="meta">Loading...</p>
      ) : logs.length === 0 ? (
        <p className="meta">No execution history yet.</p>
      ) : (
        // biome-ignore lint/a11y/noNoninteractiveTabindex: the keyboard scrolls it
        <ul className="config-hook-log" tabIndex={0} aria-label="Executions">
          {logs.map((entry) => (
            <LogEntry key={entry.id} entry={entry} />
          ))}
        </ul>
      )}
    </div>
  );
}

const MARKS = {
  success: { icon: Check, tone: "tone-ok" },
  failed: { icon: X, tone: "tone-danger" },
  other: { icon: Minus, tone: "faint" },
};

function LogEntry({ entry: { status, event, duration_ms: ms, error, created_at: at } }: { entry: HookLogEntry }) {
  // Any status besides these two gets the faint dash, while the label still reads out the status
  // as it came.
  const { icon, tone } = MARKS[status === "success" || status === "failed" ? status : "other"];
  return (
    <li>
      <span role="img" aria-label={status} className={mergeClassNames("config-hook-mark", tone)}>
        <Icon icon={icon} size="sm" />
      </span>
      <span>{event}</span>
      <span>{ms}ms</span>
      <span className="tone-danger cut" title={error}>
        {error}
      </span>
      <time dateTime={at}>{formatMessageTime(at, true)}</time>
    </li>
  );
}
