/*
 * Asks what a site is about and hands the question to the concierge agent of the domains app. The
 * text stays in the panel's state until the form is submitted; ask then trims it, puts it into a
 * sentence and passes it to handQuestionToAgent.
 */
import { Button, EmptyState, Field, Labelled, ScreenHead } from "@core";
import { Globe } from "lucide-react";
import { type FormEvent, useState } from "react";
import { handQuestionToAgent } from "../../channels";
import { appAgentSlug } from "../registry/app-registry";
import type { AppPanelProps } from "./app-panel";
import "./app-panel.css";

const APP_ID = "dev.tamberlyn.domains";

/** Begins a talk with the agent that finds names for sites. */
export function DomainsPanel({ icon, children }: AppPanelProps) {
  const [about, setAbout] = useState("");
  const ask = (event: FormEvent) => {
    // Without this the browser would submit the form itself and load the page anew.
    event.preventDefault();
    const wish = about.trim();
    // A wish of blanks sends nothing. With " tea shops " typed, the agent gets "Find a name for a
    // site about tea shops."
    if (wish) handQuestionToAgent(appAgentSlug(APP_ID, "concierge"), `Find a name for a site about ${wish}.`, APP_ID);
  };
  return (
    <main className="screen">
      <ScreenHead icon={icon} title="Domains">
        {children}
      </ScreenHead>
      <form onSubmit={ask}>
        <EmptyState
          icon={Globe}
          title="Find a name for a site"
          action={
            <div className="panel-form">
              <Labelled label="What is it about?">
                <Field value={about} maxLength={300} autoFocus onChange={(event) => setAbout(event.target.value)} />
              </Labelled>
              <div className="acts">
                <Button type="submit" kind="primary" disabled={!about.trim()}>
                  Ask the concierge
                </Button>
              </div>
            </div>
          }
        >
          The concierge proposes some, and you go on from there.
        </EmptyState>
      </form>
    </main>
  );
}
