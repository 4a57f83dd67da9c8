/*
 * Asks for a bot's username, its token and the agent it answers as, then installs the bot and
 * connects its webhook in one go. Username and agent live in kept texts, the token only in
 * component state. A submit runs through useOneAtATime, and the outcome of install decides whether
 * the form is cleared and its owner told, or only a message shown.
 */
import { Button, Field, Labelled, recordOf, Select, textOf, useKeptTexts, useOneAtATime } from "@core";
import { type FormEvent, useState } from "react";
import { adminBridgeDeps } from "./bridge-request";
import { isTelegramBotToken, normalizeBotUsername } from "./telegram";
import { type AgentChoice, telegramBotsClient } from "./telegram-bots-client";
import { NO_ANSWER_TEXT } from "./use-bridge-actions";

/**
 * No agentId means that none was picked; the form then falls back to the first agent.
 */
const EMPTY = { username: "", agentId: "" };

interface TelegramInstallFormProps {
  agents: readonly AgentChoice[];
  /**
   * Called only after the engine took the bot, even if connecting its webhook was refused.
   */
  onInstalled: () => void;
}

/** Installs a bot, and gives back what its user has to know. */
async function install(username: string, token: string, agentId: string) {
  // A call that throws becomes null here, so it ends as the network text and never rejects into
  // the form.
  const result = await telegramBotsClient.install(adminBridgeDeps, username, token, agentId).catch(() => null);
  if (!result) return { isInstalled: false, text: NO_ANSWER_TEXT };
  if (!result.ok) return { isInstalled: false, text: result.error };
  // Each step goes through recordOf, as the body is untyped. Without an id there is nothing to
  // connect, and the install still counts as done.
  const id = textOf(recordOf(recordOf(result.body)["bot"])["id"]);
  // The bot's panel offers to connect it again.
  const connected = id ? await telegramBotsClient.connect(adminBridgeDeps, id).catch(() => null) : null;
  // Only an answered refusal is reported. A connect that threw, or was never tried, is null and
  // leaves the text empty.
  const isRefused = connected && !connected.ok;
  return {
    isInstalled: true,
    text: isRefused ? `Installed, but connecting the webhook failed: ${connected.error}` : "",
  };
}

export function TelegramInstallForm({ agents, onInstalled }: TelegramInstallFormProps) {
  const { fields, field, change, clear } = useKeptTexts("telegram-bot", EMPTY);
  // It must not lie on the disk.
  const [token, setToken] = useState("");
  const { running, run } = useOneAtATime();
  const [status, setStatus] = useState("");
  const { username } = fields;
  // With nothing picked and agents a1 and a2 loaded this is a1; with no agents it is empty, which
  // keeps canInstall false.
  const agentId = fields.agentId || (agents[0]?.id ?? "");
  const isTokenGood = isTelegramBotToken(token);
  // The username is judged after normalizing, so a lone "@" counts as empty.
  const canInstall = normalizeBotUsername(username) !== "" && isTokenGood && agentId !== "";

  const submit = (event: FormEvent) => {
    event.preventDefault();
    // Checked again here, since the button also stays enabled while an install runs.
    if (!canInstall) return;
    void run("install", async () => {
      setStatus("");
      const outcome = await install(username, token, agentId);
      // The token goes after a failure too, so another try needs it pasted again. Username and
      // agent stay until an install succeeds.
      setToken("");
      setStatus(outcome.text);
      if (!outcome.isInstalled) return;
      clear();
      onInstalled();
    });
  };

  return (
    <form className="joins-form" data-testid="telegram-install" onSubmit={submit}>
      <p>
        Create a bot with @BotFather, then paste its username and token. The token goes straight to the engine, which
        encrypts it; this app does not keep it.
      </p>
      <Labelled label="Bot username">
        <Field placeholder="@my_team_bot" {...field("username")} />
      </Labelled>
      <Labelled
        label="Bot token"
        error={token && !isTokenGood ? "That does not look like a Telegram bot token." : null}
      >
        <Field
          type="password"
          autoComplete="off"
          placeholder="123456789:AA…"
          value={token}
          onChange={(event) => setToken(event.target.value)}
        />
      </Labelled>
      <Labelled label="Answers as">
        <Select
          options={
            agents.length
              ? agents.map(({ id, name }) => ({ value: id, label: name }))
              : [{ value: "", label: "No active agents" }]
          }
          value={agentId}
          onChange={(next) => change({ agentId: next })}
        />
      </Labelled>
      <div className="acts">
        <Button type="submit" busy={running !== null} disabled={!canInstall && !running}>
          Install and connect
        </Button>
        <span className="meta tone-danger" role="status">
          {status}
        </span>
      </div>
    </form>
  );
}
