import { Banner, CancelButton, countText, FormDialog, stripControlChars } from "@core";
import type { ReactNode } from "react";
import { orRaise } from "../or-raise";
import { appIcon } from "../registry/app-icons";
import type { AppManifest } from "../registry/app-manifest";
import { enableApp, reconnectApp } from "./install-app";

export interface AppConsentDialogProps {
  app: AppManifest;
  /** The workspace has it already, in another version. */
  isUpdate: boolean;
  onDone: () => void;
  onClose: () => void;
}

const Part = ({ title, children }: { title: string; children: ReactNode }) => (
  <section className="consent-part">
    <h3>{title}</h3>
    {children}
  </section>
);

/** As the manifest names them. */
const Lines = ({ of }: { of: readonly string[] }) => (
  <ul>
    {[...new Set(of)].map((line) => (
      <li key={line} className="mono">
        {stripControlChars(line)}
      </li>
    ))}
  </ul>
);

/** What an app registers and reaches, before an administrator lets it in. */
export function AppConsentDialog({ app, isUpdate, onDone, onClose }: AppConsentDialogProps) {
  const { name, version, publisher, agents, mcpServers, scopes, egress, rail } = app;
  const verb = isUpdate ? "Update" : "Enable";
  return (
    <FormDialog
      icon={appIcon(rail[0]?.icon)}
      title={`${verb} ${name}?`}
      submitLabel={verb}
      busyLabel={isUpdate ? "Updating…" : "Enabling…"}
      acts={<CancelButton />}
      send={() => orRaise(isUpdate ? reconnectApp(app) : enableApp(app))}
      onDone={onDone}
      onClose={onClose}
    >
      <div className="consent scroll">
        <p>
          {name} v{version}
          {publisher.verified && " · verified publisher"} requests the following. Review before{" "}
          {isUpdate ? "updating" : "enabling"}.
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
            <Lines of={mcpServers.map(({ id, toolFilter }) => toolFilter.join(", ") || `${id}: all tools`)} />
          </Part>
        )}
        <Part title="Permission scopes">
          {scopes.length > 0 ? <Lines of={scopes} /> : <p className="meta">None declared.</p>}
        </Part>
        {egress.length > 0 && (
          <Part title="Network egress">
            <div className="tone-attention">
              <Lines of={egress} />
            </div>
          </Part>
        )}
      </div>
    </FormDialog>
  );
}
