/*
 * Asks for the token of an app's per-install server and connects the app with it. Submitting keeps
 * the token, then the address from the link, and then has `reconnectApp` take the app's agents
 * down and register them again.
 */
import { DialogLine, Field, FormDialog, keepAppToken } from "@core";
import { KeyRound, Link } from "lucide-react";
import { useState } from "react";
import { orRaise } from "../or-raise";
import type { AppManifest } from "../registry/app-manifest";
import { reconnectApp } from "./install-app";
import { keepMcpAddress } from "./mcp-registration";
import "./adding-apps.css";

export interface ConnectAppDialogProps {
  app: AppManifest;
  /** From a link, so anybody may have written it. */
  url: string;
  onClose: () => void;
}

/** Gives an app's agents the tools at an address of this workspace. A link names the address; the token is typed here. */
export function ConnectAppDialog({ app, url, onClose }: ConnectAppDialogProps) {
  const [token, setToken] = useState("");
  // The first server marked `perInstall` is the one that is connected; an app without one gets no
  // dialog.
  const server = app.mcpServers.find(({ perInstall }) => perInstall);
  if (!server) return null;
  const connect = async () => {
    // Comes first: if it rejects, the old address stays and no agent has been touched.
    await keepAppToken(app.id, server.id, token.trim());
    // `installAppAgents`, reached through `reconnectApp`, reads the address back from storage, so
    // it must be written before that call.
    keepMcpAddress(app.id, server.id, url);
    await orRaise(reconnectApp(app));
  };
  return (
    <FormDialog
      icon={Link}
      title={`Connect ${app.name}?`}
      submitLabel="Connect"
      busyLabel="Connecting…"
      check={() => (token.trim() ? null : "Enter the token that the tool has given you.")}
      send={connect}
      onClose={onClose}
    >
      <p className="dialog-words">
        A link asks to connect {app.name}. Its agents would use the tools at this address, and see what they answer:
      </p>
      <p className="dialog-words mono app-address">{url}</p>
      <DialogLine icon={KeyRound}>
        <Field
          data-autofocus=""
          type="password"
          autoComplete="off"
          aria-label="Token"
          placeholder="Token"
          required
          value={token}
          onChange={(event) => setToken(event.target.value)}
        />
      </DialogLine>
    </FormDialog>
  );
}
