/*
 * Draws the strip of events above an agent's home conversation: new chat separators, daily reports
 * and scheduled runs. The outer component gets the events from a hook and hands them to the list,
 * which picks a title, shows the latest few and passes each to the row for its kind. Opening a run
 * goes back up through `onOpenRun`, with a route worked out per event. Only the list holds state
 * here, namely whether it is expanded.
 */
import { Button, Clamp, canActAsAdmin, goTo, StateLabel, type Tone } from "@core";
import { Check, type LucideIcon, ShieldAlert, X } from "lucide-react";
import { useState } from "react";
import { DailyReportCard } from "./daily-report-card";
import { type Fetcher, type HomeConversationEvent, routeForRunEvent, type SchedulerRunEvent } from "./home-events";
import { openReportLink } from "./report-link";
import { formatReportTime } from "./report-text";
import { useHomeEvents } from "./use-home-events";
import "./home-feed.css";

export interface HomeConversationFeedProps {
  /** The agent's slug. */
  agent: string;
  conversationId: string | null;
  /**
   * Affects the address that a run's button leads to. When left out, canActAsAdmin() is asked on
   * each render.
   */
  isAdmin?: boolean;
  fetcher?: Fetcher;
  onOpenRun?: (route: string) => void;
}

/** What an agent did by itself, above the home conversation with it. */
export function HomeConversationFeed(props: HomeConversationFeedProps) {
  const { agent, conversationId, isAdmin = canActAsAdmin(), fetcher, onOpenRun = goTo } = props;
  const events = useHomeEvents(agent, conversationId, fetcher);
  // The key makes React mount a new list for another conversation, so an expanded list does not
  // stay expanded after a switch.
  return <RoutineEventsList key={conversationId} events={events} isAdmin={isAdmin} onOpenRun={onOpenRun} />;
}

const EVENTS_SHOWN = 3;

/**
 * One scheduled run is enough to name the whole list after runs, even beside daily reports; a
 * report in turn outranks new chats.
 */
function titleOf(events: readonly HomeConversationEvent[]): string {
  if (events.some(({ kind }) => kind === "scheduler_run")) return "Recent routine runs";
  return events.some(({ kind }) => kind === "duty_report") ? "Daily report" : "New chats";
}

export interface RoutineEventsListProps {
  events: readonly HomeConversationEvent[];
  isAdmin: boolean;
  onOpenRun: (route: string) => void;
  /**
   * Read on mount only; changing it later has no effect on a mounted list.
   */
  expandedInitially?: boolean;
}

export function RoutineEventsList({ events, isAdmin, onOpenRun, expandedInitially = false }: RoutineEventsListProps) {
  const [expanded, setExpanded] = useState(expandedInitially);
  // Must stay below useState, because hooks have to run in the same order on each render, also
  // when the list is empty.
  if (events.length === 0) return null;
  const title = titleOf(events);
  // Zero or negative when nothing is held back, and then there is no button. Five events give 2,
  // so "Show 2 earlier".
  const hidden = events.length - EVENTS_SHOWN;
  // Events come oldest first, so slice(-3) keeps the three latest and slice(0) gives them all. A
  // list of new chats alone gets a header only when it needs the button.
  return (
    <section className="home-feed scroll" aria-label={title}>
      {(title !== "New chats" || hidden > 0) && (
        <header className="home-feed-head">
          <h2 className="grow">{title}</h2>
          {hidden > 0 && (
            <Button
              kind="quiet"
              small
              className="flush-end"
              aria-expanded={expanded}
              onClick={() => setExpanded(!expanded)}
            >
              {expanded ? "Show fewer" : `Show ${hidden} earlier`}
            </Button>
          )}
        </header>
      )}
      {events.slice(expanded ? 0 : -EVENTS_SHOWN).map((event) => (
        <FeedEvent key={event.id} event={event} isAdmin={isAdmin} onOpenRun={onOpenRun} />
      ))}
    </section>
  );
}

interface FeedEventProps extends Pick<RoutineEventsListProps, "isAdmin" | "onOpenRun"> {
  event: HomeConversationEvent;
}

function FeedEvent({ event, isAdmin, onOpenRun }: FeedEventProps) {
  // The switch narrows the event's type, so `report` and the run fields can be read only in their
  // own case. A new kind of event needs a case here.
  switch (event.kind) {
    case "episode_boundary":
      return <EpisodeSeparator createdAt={event.createdAt} />;
    case "duty_report":
      return <DailyReportCard report={event.report} onOpenLink={openReportLink} />;
    case "scheduler_run":
      return <ScheduledRunRow event={event} route={routeForRunEvent(event, isAdmin)} onOpenRun={onOpenRun} />;
  }
}

export const EpisodeSeparator = ({ createdAt }: { createdAt: string }) => (
  // biome-ignore lint/a11y/useSemanticElements: a native rule holds no words
  <div className="episode" role="separator" aria-label="New chat started">
    New chat started · {formatReportTime(createdAt)}
  </div>
);

/**
 * Keyed by the status type, so a status added there fails type checking until it has a label, tone
 * and icon here.
 */
export const ROUTINE_RUN_STATUS: Record<SchedulerRunEvent["status"], { label: string; tone: Tone; icon: LucideIcon }> =
  {
    waiting: { label: "Needs approval", tone: "attention", icon: ShieldAlert },
    succeeded: { label: "Succeeded", tone: "ok", icon: Check },
    failed: { label: "Failed", tone: "danger", icon: X },
  };

interface ScheduledRunRowProps {
  event: SchedulerRunEvent;
  /**
   * Null when the run has no address to open; the row then has no button.
   */
  route: string | null;
  onOpenRun: (route: string) => void;
}

/**
 * Summary and error are each shown only when they hold text. A parsed event has at most one of
 * them, since the parser clears the summary of a failed run and the error of any other.
 */
export function ScheduledRunRow({ event, route, onOpenRun }: ScheduledRunRowProps) {
  const { label, tone, icon } = ROUTINE_RUN_STATUS[event.status];
  return (
    <div className="report-item">
      <div className="grow">
        <div className="report-line">
          <span className="strong">Scheduled run</span>
          <StateLabel tone={tone} icon={icon}>
            {label}
          </StateLabel>
          <span className="meta">
            {event.trigger === "manual" && "Manual run · "}
            {formatReportTime(event.createdAt)}
          </span>
        </div>
        {event.summary && <Clamp as="p">{event.summary}</Clamp>}
        {event.error && <Clamp as="p">{`Error: ${event.error}`}</Clamp>}
      </div>
      {route && (
        <Button
          kind="quiet"
          small
          className="flush-end"
          title="Open this run's record"
          onClick={() => onOpenRun(route)}
        >
          Open run
        </Button>
      )}
    </div>
  );
}
