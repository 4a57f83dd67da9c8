import {
  askConfirm,
  Banner,
  Button,
  canActAsAdmin,
  Field,
  getGateUser,
  Icon,
  IconButton,
  Labelled,
  openPlace,
  ScreenHead,
  Select,
  SkinnedHost,
  TextArea,
  useWrites,
} from "@core";
import { CircleCheck, Plus, Trash2 } from "lucide-react";
import { type FormEvent, useState } from "react";
import { useNavigate } from "react-router";
import { APP_ICON_NAMES, appIcon } from "../registry/app-icons";
import { validateAppManifest } from "../registry/validate-app-manifest";
import { submitAppManifest } from "../submissions/app-submissions";
import { type AppDraft, type DraftAgent, idOf, keepDraft, manifestOf, NEW_DRAFT, readDraft } from "./app-draft";
import "./app-builder.css";

/** Where anybody puts an app together and hands it in for review. */
export const AppBuilderHost = () => (
  <SkinnedHost name="bld-host">
    <AppBuilder />
  </SkinnedHost>
);

function AppBuilder() {
  const navigate = useNavigate();
  const [draft, setDraft] = useState(readDraft);
  const [submitted, setSubmitted] = useState<string | null>(null);
  const { error, running, write } = useWrites();
  const change = (changes: Partial<AppDraft>) => {
    const next = { ...draft, ...changes };
    setDraft(next);
    keepDraft(next);
    setSubmitted(null);
  };
  const startAnew = async () => {
    const isBegun = draft.name || draft.description || draft.agents.some(({ name }) => name);
    const question = { title: "Start anew?", message: "What you have written here goes.", confirmLabel: "Start anew" };
    if (submitted || !isBegun || (await askConfirm({ ...question, variant: "destructive" }))) change(NEW_DRAFT);
  };
  const submit = (event: FormEvent) => {
    event.preventDefault();
    void write(
      "submit",
      async () => {
        const manifest = manifestOf(draft, getGateUser()?.email ?? "");
        if (!idOf(draft.name)) throw new Error("An app needs a name with letters in it.");
        if (!draft.agents.some(({ name }) => name.trim())) throw new Error("An app needs an agent. Give it a name.");
        const check = validateAppManifest(manifest);
        if (!check.ok) throw new Error(check.errors.join("; "));
        return submitAppManifest(manifest);
      },
      setSubmitted,
    );
  };
  const text = (key: "name" | "description" | "version") => ({
    value: draft[key],
    onChange: (event: React.ChangeEvent<HTMLInputElement | HTMLTextAreaElement>) =>
      change({ [key]: event.target.value }),
  });
  return (
    <main className="screen">
      <ScreenHead title="App Builder" onBack={() => void navigate("/chat")}>
        <Button kind="quiet" small onClick={() => void startAnew()}>
          Start anew
        </Button>
      </ScreenHead>
      {submitted && (
        <Banner
          icon={CircleCheck}
          action={
            canActAsAdmin() && (
              <Button small onClick={() => openPlace({ kind: "page", path: "/console/app-submissions" })}>
                Open submissions
              </Button>
            )
          }
        >
          {submitted}. An administrator lets it into the workspace.
        </Banner>
      )}
      {error && <Banner tone="danger">{error}</Banner>}
      <form className="bld-form scroll grow" onSubmit={submit}>
        <p className="meta">
          An app is one or more agents under a name of their own. It is yours until an administrator has let it in.
        </p>
        <Labelled label="Name">
          <Field maxLength={120} required {...text("name")} />
        </Labelled>
        <Labelled label="What it is for">
          <TextArea rows={2} maxLength={300} {...text("description")} />
        </Labelled>
        <div className="bld-pair">
          <Labelled label="Icon">
            <span className="bld-icon">
              <Icon icon={appIcon(draft.icon)} />
              <Select
                options={APP_ICON_NAMES.map((name) => ({ value: name, label: name }))}
                value={draft.icon}
                onChange={(icon) => change({ icon })}
              />
            </span>
          </Labelled>
          <Labelled label="Version">
            <Field mono required {...text("version")} />
          </Labelled>
        </div>
        <Agents agents={draft.agents} onChange={(agents) => change({ agents })} />
        <div className="acts">
          <Button type="submit" kind="primary" busy={running("submit")}>
            Submit for review
          </Button>
        </div>
      </form>
    </main>
  );
}

function Agents(props: { agents: readonly DraftAgent[]; onChange: (agents: readonly DraftAgent[]) => void }) {
  const { agents, onChange } = props;
  const change = (at: number, changes: Partial<DraftAgent>) =>
    onChange(agents.map((agent, index) => (index === at ? { ...agent, ...changes } : agent)));
  return (
    <fieldset className="bld-agents">
      <legend>Agents</legend>
      {agents.map((agent, at) => (
        <div key={at} className="bld-agent">
          <Field
            aria-label={`Name of agent ${at + 1}`}
            placeholder="Name"
            maxLength={100}
            value={agent.name}
            onChange={(event) => change(at, { name: event.target.value })}
          />
          <Field
            aria-label={`What agent ${at + 1} does`}
            placeholder="What it does"
            maxLength={300}
            value={agent.description}
            onChange={(event) => change(at, { description: event.target.value })}
          />
          <IconButton
            icon={Trash2}
            label={`Remove agent ${at + 1}`}
            disabled={agents.length === 1}
            onClick={() => onChange(agents.filter((_, index) => index !== at))}
          />
        </div>
      ))}
      <Button
        kind="quiet"
        small
        flush
        icon={Plus}
        disabled={agents.length >= 20}
        onClick={() => onChange([...agents, { name: "", description: "" }])}
      >
        Add an agent
      </Button>
    </fieldset>
  );
}
