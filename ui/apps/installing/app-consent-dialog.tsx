import { Banner, Button, countText, FormDialog, useLayerClose } from "@core";
import type { ReactNode } from "react";
import { orRaise } from "../or-raise";
import { appIcon } from "../registry/app-icons";
import type { AppManifest } from "../registry/app-manifest";
import { enableApp } from "./install-app";

export interface AppConsentDialogProps {
  app: AppManifest;
  onDone: () => void;
  onClose: () => void;
}

const Part = ({ title, children }: { title: string; children: ReactNode }) => (
  <section className="consent-part">
    <h3>{title}</h3>
    {children}
  </section>
);

/** What an app registers and reaches, before an administrator lets it in. */
export function AppConsentDialog({ app, onDone, onClose }: AppConsentDialogProps) {
  const { name, version, publisher, agents, mcpServers, rail } = app;
  return (
    <FormDialog
      icon={appIcon(rail[0]?.icon)}
      title={`Enable ${name}?`}
      submitLabel="Enable"
      busyLabel="Enabling…"
      acts={<Cancel />}
      send={() => orRaise(enableApp(app))}
      onDone={onDone}
      onClose={onClose}
    >
      <div className="consent scroll">
        <p>
          {name} v{version}
          {publisher.verified && " · verified publisher"} requests the following. Review before enabling.
        </p>
        {!publisher.verified && (
          <Banner tone="waits">
            Unverified publisher{publisher.id && ` (${publisher.id})`}. Not verified by Tamberlyn — review the agents,
            tools, scopes, and network egress carefully before enabling.
          </Banner>
        )}
        {agents.length > 0 && (
          <Part title={`Registers ${countText(agents.length, "agent")}`}>
            <ul>
              {agents.map((agent) => (
                <li key={agent.externalId}>
                  <span className="strong">{agent.name ?? agent.externalId}</span>{" "}
                  <span className="meta">{agent.description}</span>
                </li>
              ))}
            </ul>
          </Part>
        )}
        {mcpServers.length > 0 && (
          <Part title="Tools (via MCP)">
            <ul>
              {mcpServers.map(({ id, toolFilter }) => (
                <li key={id} className="mono">
                  {toolFilter.join(", ") || `${id}: all tools`}
                </li>
              ))}
            </ul>
          </Part>
        )}
        <Part title="Permission scopes">
          <p className="meta">None declared.</p>
        </Part>
      </div>
    </FormDialog>
  );
}

function Cancel() {
  const { close } = useLayerClose();
  return <Button onClick={() => close(true)}>Cancel</Button>;
}
