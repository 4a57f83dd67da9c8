/*
 * Shows a report of an agent's work as a card: a line of counts, the period covered, and the items
 * grouped by kind. The card sorts the items into sections, a section limits how many are shown,
 * and an item's button passes its link up to the caller. The one piece of state is whether a
 * section is expanded.
 */
import { Button, Clamp, Icon, StateLabel, type Tone } from "@core";
import {
  CircleCheck,
  CircleX,
  ClipboardList,
  type LucideIcon,
  MessageCircleQuestionMark,
  ShieldAlert,
} from "lucide-react";
import { useState } from "react";
import type { DutyReport, DutyReportItem, DutyReportItemKind } from "./duty-report";
import type { ReportLink } from "./report-link";
import { formatReportTime } from "./report-text";
import "./home-feed.css";

interface LinkProps {
  onOpenLink: (link: ReportLink) => void;
}

export interface DailyReportCardProps extends LinkProps {
  report: DutyReport;
  /** Shows what a report would say now. */
  preview?: boolean;
  expandedInitially?: boolean;
}

/**
 * The order here is the order on screen, with failures first. An item whose kind is not listed
 * would not be shown at all.
 */
const SECTIONS: readonly { kind: DutyReportItemKind; title: string; icon: LucideIcon; tone?: Tone }[] = [
  { kind: "failed_run", title: "Failed", icon: CircleX, tone: "danger" },
  { kind: "waiting_approval", title: "Waiting on you", icon: ShieldAlert, tone: "attention" },
  { kind: "waiting_ask", title: "Open questions", icon: MessageCircleQuestionMark },
  { kind: "completed_run", title: "Completed", icon: CircleCheck, tone: "ok" },
];

/**
 * Picking the three counts by name fixes their order and keeps other fields out. With 2 failed, 0
 * waiting and 3 completed the result is "2 failed · 3 completed".
 */
function reportSummary({ failed, waiting, completed }: DutyReport["counts"]): string {
  const counts = { failed, waiting, completed };
  const parts = Object.entries(counts).flatMap(([name, count]) => (count > 0 ? [`${count} ${name}`] : []));
  return parts.join(" · ") || "Nothing to report";
}

/** What an agent did by itself. It only tells; whatever waits is decided where its button leads. */
export function DailyReportCard({ report, preview, expandedInitially, onOpenLink }: DailyReportCardProps) {
  // The counts come with the report and are not worked out from the items, whereas the number in a
  // section's heading is the length of its own list.
  const { items, counts, since, until } = report;
  return (
    <section className="obj" aria-label="Daily report">
      <span className="gut">
        <Icon icon={ClipboardList} />
      </span>
      <div className="obj-title">
        <b className="grow">Daily report</b>
        {preview && <StateLabel>Preview</StateLabel>}
        <span className="meta">{reportSummary(counts)}</span>
      </div>
      <p className="meta">
        {formatReportTime(since)} to {formatReportTime(until)}
      </p>
      {preview && <p className="meta">Preview only. Nothing was sent or recorded.</p>}
      {items.length === 0 && <p>Nothing failed, nothing waiting, nothing completed in this window.</p>}
      {SECTIONS.map(({ kind, ...section }) => {
        // Filtering keeps the report's order within a section, and a kind without items gets no
        // heading.
        const own = items.filter((item) => item.kind === kind);
        return (
          own.length > 0 && (
            <DailyReportSection
              key={kind}
              {...section}
              items={own}
              expandedInitially={expandedInitially}
              onOpenLink={onOpenLink}
            />
          )
        );
      })}
    </section>
  );
}

const ITEMS_SHOWN = 5;

interface DailyReportSectionProps extends LinkProps {
  title: string;
  icon: LucideIcon;
  tone?: Tone;
  items: readonly DutyReportItem[];
  expandedInitially?: boolean;
}

export function DailyReportSection(props: DailyReportSectionProps) {
  const { title, icon, tone, items, expandedInitially = false, onOpenLink } = props;
  // The prop is only the initial value; changing it later does not open or close a section that is
  // already on screen.
  const [expanded, setExpanded] = useState(expandedInitially);
  // With 8 items this is 3, and the button reads "Show 3 more". With 5 or fewer it is zero or
  // negative, so there is no button. It does not depend on the expanded state, which keeps the
  // button there for folding the list again.
  const hidden = items.length - ITEMS_SHOWN;
  return (
    <div className="report-section">
      <h3>
        <StateLabel tone={tone} icon={icon}>
          {title} ({items.length})
        </StateLabel>
      </h3>
      <ul>
        {items.slice(0, expanded ? undefined : ITEMS_SHOWN).map((item) => (
          <DailyReportItem key={item.id} item={item} onOpenLink={onOpenLink} />
        ))}
      </ul>
      {hidden > 0 && (
        <Button kind="quiet" small className="flush" aria-expanded={expanded} onClick={() => setExpanded(!expanded)}>
          {expanded ? "Show fewer" : `Show ${hidden} more`}
        </Button>
      )}
    </div>
  );
}

/**
 * Used when an item has no title of its own. Both kinds of run share a title, as the section
 * heading already tells them apart.
 */
const TITLES: Record<DutyReportItemKind, string> = {
  waiting_approval: "Approval request",
  waiting_ask: "Question",
  failed_run: "Scheduled run",
  completed_run: "Scheduled run",
};
const ACTIONS: Record<ReportLink["type"], string> = { run: "Open run", channel: "Open channel", agent: "Open" };

/**
 * The channel is named only when the link leads to one; a missing link or one of another type
 * gives the general wording.
 */
const openQuestionLabel = (link: ReportLink | null): string =>
  link?.type === "channel" ? `Open question in #${link.slug}` : "Open question in a channel";

export function DailyReportItem({ item, onOpenLink }: LinkProps & { item: DutyReportItem }) {
  const { kind, link, summary } = item;
  // An approval's button says "Review approval" whatever its link type, and its tooltip explains
  // that the decision is made elsewhere.
  const isApproval = kind === "waiting_approval";
  // Conditions that do not hold leave a falsy entry, which is filtered out before joining. A
  // paused run that was reported before reads "Run paused · Already reported", followed by the
  // time.
  const facts = [
    kind === "waiting_ask" && openQuestionLabel(link),
    item.deadLetter && "Gave up after retries",
    item.parked && "Run paused",
    item.reported && "Already reported",
    formatReportTime(item.occurredAt),
  ];
  return (
    <li className="report-item">
      <div className="grow">
        <div className="report-line">
          <span className="strong">{item.title ?? TITLES[kind]}</span>
          <span className="meta">{facts.filter(Boolean).join(" · ")}</span>
        </div>
        {summary && <Clamp as="p">{summary}</Clamp>}
      </div>
      {link && (
        <Button
          kind="quiet"
          small
          className="flush-end"
          title={
            isApproval
              ? "Opens the approval, where the decision is made. This report never decides for you."
              : undefined
          }
          onClick={() => onOpenLink(link)}
        >
          {isApproval ? "Review approval" : ACTIONS[link.type]}
        </Button>
      )}
    </li>
  );
}
