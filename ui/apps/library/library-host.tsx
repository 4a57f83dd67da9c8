/*
 * Shows the Capability Library with its tabs, or an offer to turn it on while its feature flag is
 * off. The tab, the kind and the wanted provider are read from the address's query instead of
 * being held in state, so a link can open the screen at a certain place. `Capabilities` joins the
 * active apps and the user's agents into one list and narrows it by kind and by typed words; the
 * other tabs have views of their own.
 */
import {
  AGENT_RECORDS,
  agentChat,
  Button,
  beginningOf,
  EmptyState,
  FEATURE_FLAG_EVENT,
  isFeatureEnabled,
  ListStates,
  openPlace,
  Row,
  ScreenHead,
  SearchField,
  Select,
  ShownPart,
  SkinnedHost,
  setFeatureFlag,
  Tabs,
  useLoaded,
  useMyAgents,
  useWindowEvents,
} from "@core";
import { Bot, type LucideIcon } from "lucide-react";
import { useState } from "react";
import { useNavigate, useSearchParams } from "react-router";
import { openApp } from "../open-app";
import { appIcon } from "../registry/app-icons";
import { useActiveApps } from "../registry/app-registry";
import { ConnectionsView } from "./connections-view";
import { StoreView } from "./store-view";
import "./library.css";

const FLAG = "capability-library";
const TABS = [
  { value: "browse", label: "Browse" },
  { value: "store", label: "Store" },
  { value: "connections", label: "Connections" },
] as const;

/**
 * Reads the flag anew at each flag event, so the buttons below need only call `setFeatureFlag` for
 * the screen to switch over.
 */
function useIsOn(): boolean {
  const [isOn, setOn] = useState(() => isFeatureEnabled(FLAG));
  useWindowEvents({ [FEATURE_FLAG_EVENT]: () => setOn(isFeatureEnabled(FLAG)) });
  return isOn;
}

/** What agents and people can use in this workspace. */
export function LibraryHost() {
  const navigate = useNavigate();
  const [query, setQuery] = useSearchParams();
  const isOn = useIsOn();
  // A missing or unknown `view` means Browse: `?view=connections&provider=github` opens the
  // connections, while `?kind=app` alone opens Browse. That is why choosing a kind may replace the
  // whole query without naming the tab.
  const view = TABS.find(({ value }) => value === query.get("view"))?.value ?? "browse";
  const turnOff = () => {
    setFeatureFlag(FLAG, false);
    void navigate("/chat");
  };
  return (
    <SkinnedHost name="lib-host">
      <main className="screen library">
        <ScreenHead title="Capability Library" onBack={() => void navigate("/chat")}>
          {isOn && (
            <Button kind="quiet" small onClick={turnOff}>
              Turn off Capability Library
            </Button>
          )}
        </ScreenHead>
        {isOn ? (
          <>
            <Tabs label="Library" tabs={TABS} value={view} onChange={(next) => setQuery({ view: next })} />
            <div className="scroll grow">
              {view === "browse" && (
                <Capabilities kind={query.get("kind")} onKind={(kind) => setQuery(kind ? { kind } : {})} />
              )}
              {view === "store" && <StoreView />}
              {view === "connections" && <ConnectionsView wanted={query.get("provider")} />}
            </div>
          </>
        ) : (
          <EmptyState
            title="The Capability Library is turned off"
            action={<Button onClick={() => setFeatureFlag(FLAG, true)}>Turn on Capability Library</Button>}
          >
            It is off on this computer only.
          </EmptyState>
        )}
      </main>
    </SkinnedHost>
  );
}

/**
 * One row of the Browse list, whether it stands for an app or an agent. The prefix in `key` keeps
 * an app and an agent apart whose id and slug are the same word.
 */
interface Capability {
  key: string;
  kind: "Agent" | "App";
  name: string;
  about: string;
  icon: LucideIcon;
  open: () => void;
}

/** The library's kinds of things; links name them. */
const KINDS = ["skill", "tool", "plugin", "agent", "connector", "capability", "app"] as const;
/**
 * The mapped type demands a label for every entry of `KINDS`, so a kind added there without a
 * label here does not compile.
 */
const KIND_LABELS: { [Kind in (typeof KINDS)[number]]: string } = {
  ...{ skill: "Skill", tool: "Tool", plugin: "Plugin", agent: "Agent" },
  ...{ connector: "Connector", capability: "Capability", app: "App" },
};

/**
 * `kind` comes straight from the address and may be any text. A choice goes back there through
 * `onKind`, whereas the typed words live in this component's state and are gone once another tab
 * is opened.
 */
function Capabilities({ kind, onKind }: { kind: string | null; onKind: (kind: string | null) => void }) {
  const [words, setWords] = useState("");
  const apps = useActiveApps();
  const agents = useMyAgents();
  // Its value is not read here; it goes to `ListStates`, while the listed agents come from
  // `useMyAgents`.
  const loaded = useLoaded("all", AGENT_RECORDS);
  // Apps stand before agents, and the filters below keep that order. Until `agents` is there, the
  // list holds the apps alone.
  const all: Capability[] = [
    ...apps.map(
      ({ id, name, description, rail }): Capability => ({
        ...{ key: `app:${id}`, kind: "App", name, about: description },
        ...{ icon: appIcon(rail[0]?.icon), open: () => openApp(id) },
      }),
    ),
    ...(agents ?? []).map(
      ({ slug, name, description }): Capability => ({
        ...{ key: `agent:${slug}`, kind: "Agent", name, about: description ?? "", icon: Bot },
        open: () => void openPlace(agentChat(slug)),
      }),
    ),
  ];
  const wanted = words.trim().toLowerCase();
  // A kind that `KINDS` does not have leaves this undefined and filters nothing: `?kind=agent`
  // shows agents only, `?kind=xyz` shows agents and apps.
  const chosen = KINDS.find((known) => known === kind);
  // Entries are of the kind Agent or App, so choosing Skill, for one, leaves nothing and brings up
  // the empty text. The words must occur as one run in the name followed by the description:
  // `sales mail` does not find "Mail for sales". No words at all fit everything.
  const found = all
    .filter((one) => !chosen || one.kind === KIND_LABELS[chosen])
    .filter(({ name, about }) => `${name} ${about}`.toLowerCase().includes(wanted));
  return (
    <>
      <div className="library-search">
        <SearchField
          label="Search agents and apps"
          placeholder="Search agents and apps..."
          value={words}
          onChange={setWords}
        />
        <Select
          fit
          aria-label="Kind"
          options={[{ value: "", label: "All kinds" }, ...KINDS.map((value) => ({ value, label: KIND_LABELS[value] }))]}
          value={chosen ?? ""}
          onChange={(next) => onKind(next || null)}
        />
      </div>
      <ListStates
        loaded={loaded}
        isEmpty={found.length === 0}
        empty={
          <EmptyState>{wanted ? "Nothing fits these words." : "This workspace has none of this kind yet."}</EmptyState>
        }
      >
        <ul aria-label="Agents and apps">
          <ShownPart of={found} inList>
            {({ key, kind, name, about, icon, open }) => (
              <li key={key}>
                <Row
                  icon={icon}
                  label={
                    <>
                      <span className="strong">{name}</span> <span className="meta">{beginningOf(about)}</span>
                    </>
                  }
                  trailing={<span className="meta">{kind}</span>}
                  onClick={open}
                />
              </li>
            )}
          </ShownPart>
        </ul>
      </ListStates>
    </>
  );
}
