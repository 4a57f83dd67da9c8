/*
 * Shows the console's start page inside the shell: navigation on the left, then cards, two charts
 * and a short list of agents. Three independent loads feed it, and each part draws whatever its
 * own load has brought, so one failure leaves the others standing. Errors aren't shown here; a
 * missing overview appears as dashes, and missing lists count as empty. Installed apps are merged
 * into the navigation groups on each render.
 */
import { AgentRing, Button, Icon, StatTile, StatTiles, takeLostFocus, useAppRailItems, useLoaded } from "@core";
import { Bot, Coins, LayoutDashboard, type LucideIcon, MessageSquareText, MessagesSquare } from "lucide-react";
import { useNavigate } from "react-router";
import { type AnalyticsOverview, fetchAgentActivity, fetchDailyActivity, fetchOverview } from "../dashboard/analytics";
import { formatCompactNumber } from "../dashboard/compact-number";
import { CONSOLE_NAV_GROUPS, mergeAppNavItems, NavGroups } from "../nav";
import { BarChart, LineChart } from "./charts";
import { shortDay } from "./short-day";
import "../nav/console-nav.css";
import "./console-home.css";

/**
 * Agents beyond the eighth are left out. Nothing here sorts them, so the order of the answer
 * decides who is seen.
 */
const MOST_AGENTS = 8;

/**
 * Describes a card by how to read it from the overview, so that all cards share one loop and one
 * rule for missing data.
 */
interface StatCard {
  label: string;
  icon: LucideIcon;
  path: string;
  /**
   * Called only once the overview is there, so it needs no check for missing data.
   */
  figure: (overview: AnalyticsOverview) => string;
  /**
   * A card without it has no second line.
   */
  detail?: (overview: AnalyticsOverview) => string;
}

const CARDS: readonly StatCard[] = [
  { label: "Agents", icon: Bot, path: "/console/agents", figure: ({ agents }) => String(agents) },
  {
    label: "Conversations",
    icon: MessagesSquare,
    path: "/console/conversations",
    // Shortened, so 1284 reads as 1.3K; the number of agents above is written out.
    figure: ({ conversations }) => formatCompactNumber(conversations),
  },
  {
    label: "Messages",
    icon: MessageSquareText,
    path: "/console/analytics",
    figure: ({ messages }) => formatCompactNumber(messages),
    // The average may carry a fraction, which is rounded away: 1480.4 reads as 1480ms.
    detail: ({ avgLatencyMs }) => `${Math.round(avgLatencyMs)}ms avg latency`,
  },
  {
    label: "Tokens",
    icon: Coins,
    path: "/console/analytics",
    figure: ({ totalTokens }) => formatCompactNumber(totalTokens),
    // Splits the total into its two directions, for instance "38.4M in · 4.2M out".
    detail: ({ inputTokens, outputTokens }) =>
      `${formatCompactNumber(inputTokens)} in · ${formatCompactNumber(outputTokens)} out`,
  },
];

/** The console as the shell shows it: its navigation, and how busy the agents are. */
export function ConsoleHome() {
  const navigate = useNavigate();
  const apps = useAppRailItems();
  // What could not be loaded stays empty; the pages behind the cards say why.
  const overview = useLoaded("overview", fetchOverview).value;
  // An empty list stands in while loading and after a failure, so the charts are drawn from the
  // start with no points.
  const days = useLoaded("daily", fetchDailyActivity).value ?? [];
  // For the same reason "No agent activity yet." also appears before the answer is in.
  const agents = useLoaded("agents", fetchAgentActivity).value ?? [];
  // Made from the same list as the values of both charts, which keeps one label for each value in
  // the same order.
  const labels = days.map(({ date }) => shortDay(date));

  return (
    <div className="screen console-home">
      <nav className="sidebar narrow console-sidebar" aria-label="Console">
        <div className="side-head">
          <h1 ref={takeLostFocus} tabIndex={-1}>
            Pellmark
          </h1>
          <span className="meta grow">Console</span>
        </div>
        <NavGroups groups={mergeAppNavItems(CONSOLE_NAV_GROUPS, apps)} isActive={(path) => path === "/console"} />
      </nav>
      <main className="console-home-page scroll">
        <header className="screen-head">
          <h2 className="head-title grow">
            <Icon icon={LayoutDashboard} />
            Dashboard
          </h2>
          <Button kind="quiet" small title="Open classic Console (full page)" onClick={() => void navigate("/console")}>
            Open classic Console
          </Button>
        </header>
        <StatTiles label="Overview">
          {CARDS.map(({ label, icon, path, figure, detail }) => (
            <StatTile
              key={label}
              icon={icon}
              title={`Open ${label}`}
              value={overview ? figure(overview) : "—"}
              label={label}
              detail={overview && detail?.(overview)}
              onOpen={() => void navigate(path)}
            />
          ))}
        </StatTiles>
        <section className="home-charts" aria-label="Activity per day">
          <LineChart title="Messages (14 days)" values={days.map(({ messages }) => messages)} labels={labels} />
          <BarChart
            title="Tokens (K/day)"
            values={days.map(({ totalTokens }) => Math.round(totalTokens / 1000))}
            labels={labels}
          />
        </section>
        <section className="agent-activity" aria-labelledby="agent-activity">
          <h3 id="agent-activity">Agent Activity</h3>
          {agents.length === 0 && <p className="faint">No agent activity yet.</p>}
          <ul>
            {agents.slice(0, MOST_AGENTS).map(({ id, name, messages, totalTokens }) => (
              <li key={id}>
                <AgentRing id={id} name={name} />
                <span className="grow cut">
                  <b className="bot">{name}</b>
                  {` · ${formatCompactNumber(messages)} messages`}
                </span>
                <span className="meta">{`${formatCompactNumber(totalTokens)} tok`}</span>
              </li>
            ))}
          </ul>
        </section>
      </main>
    </div>
  );
}
