/*
 * Lets a channel's members link their own Telegram accounts to the bots bridged there.
 * MemberTelegramSection loads the bridges by slug and MemberBridgeList draws one row for each. A
 * click on a row asks the server for a link code, and the outcome is stored under the bridge id
 * and handed back down to that row. The code itself does not change a bridge to linked: that shows
 * after a reload, through the looks-again hook or the button that says the code was sent.
 */
import { Button, FieldNote, StateLabel, useLoaded, useLooksAgain } from "@core";
import { Check } from "lucide-react";
import { useState } from "react";
import { RoomName } from "./bridge-lines";
import { type BridgeDeps, userBridgeDeps } from "./bridge-request";
import { NO_LINK_CODE_TEXT, parseTelegramLinkCode, type TelegramBridgeRow } from "./telegram";
import { loadChannelTelegramBridges, telegramBotsClient } from "./telegram-bots-client";
import { NO_ANSWER_TEXT } from "./use-bridge-actions";

/**
 * Where a channel is joined to Telegram, its members link their accounts. Everywhere else there is nothing here, also
 * where nobody can tell. What is shown already stays: somebody may be about to send the code that stands in it.
 */
export function MemberTelegramSection({ channelSlug }: { channelSlug: string }) {
  const { value, reload } = useLoaded(channelSlug, (slug) => loadChannelTelegramBridges(slug));
  useLooksAgain(() => void reload({ quiet: true }));
  return value?.length ? <MemberBridgeList bridges={value} onRefresh={() => void reload()} /> : null;
}

interface MemberBridgeListProps {
  bridges: readonly TelegramBridgeRow[];
  /** Looks whether an account has been linked meanwhile. */
  onRefresh?: () => void;
  /**
   * Defaults to the user's own deps, since a link belongs to the person who asks and not to an
   * administrator.
   */
  deps?: BridgeDeps;
}

/**
 * A finished attempt has exactly one of the two texts. While a request runs, an older instruction
 * may still stand alone, and a bridge nobody has tried yet gets an empty object.
 */
interface LinkAttempt {
  instruction?: string;
  error?: string;
}

/**
 * A rejected request becomes null and then an error text, so the caller needs no catch. That
 * matters because link clears its running mark after the await, without a finally. An accepted
 * answer with no readable instruction also counts as an error.
 */
async function askForCode(deps: BridgeDeps, botId: string): Promise<LinkAttempt> {
  const result = await telegramBotsClient.linkCode(deps, botId).catch(() => null);
  if (!result) return { error: NO_ANSWER_TEXT };
  if (!result.ok) return { error: result.error };
  const instruction = parseTelegramLinkCode(result.body)?.instruction;
  return instruction ? { instruction } : { error: NO_LINK_CODE_TEXT };
}

export function MemberBridgeList({ bridges, onRefresh, deps = userBridgeDeps }: MemberBridgeListProps) {
  const [attempts, setAttempts] = useState<Record<string, LinkAttempt>>({});
  // Id of the bridge whose code is being fetched, or null. One value for the whole list means one
  // request at a time across all rows.
  const [running, setRunning] = useState<string | null>(null);
  const link = async ({ id, botId }: TelegramBridgeRow) => {
    if (running) return;
    setRunning(id);
    // The old error goes at once, while an instruction already on screen stays until the answer is
    // in. With { instruction: "X", error: "E" } stored, the row shows just X during the request.
    setAttempts((before) => ({ ...before, [id]: { instruction: before[id]?.instruction } }));
    const attempt = await askForCode(deps, botId);
    // Replaces the whole entry, so a failed second try removes the earlier instruction and leaves
    // the error. The updater form keeps what other rows hold, since the state seen before the
    // await may be old by now.
    setAttempts((before) => ({ ...before, [id]: attempt }));
    setRunning(null);
  };
  return (
    <section aria-label="Telegram" data-testid="telegram-member" tabIndex={-1}>
      <div className="rule">
        <h2>Telegram</h2>
      </div>
      <p className="joins-text meta">
        This channel is bridged to Telegram. Link your account so the messages you send there post as you.
      </p>
      <ul>
        {bridges.map((bridge) => (
          <MemberBridge
            key={bridge.id}
            bridge={bridge}
            attempt={attempts[bridge.id] ?? {}}
            running={running}
            onLink={() => void link(bridge)}
            onRefresh={onRefresh}
          />
        ))}
      </ul>
    </section>
  );
}

interface MemberBridgeProps {
  bridge: TelegramBridgeRow;
  attempt: LinkAttempt;
  /**
   * Compared with the row's own id: equal makes its button busy, another id disables it, null
   * leaves it free.
   */
  running: string | null;
  onLink: () => void;
  onRefresh?: () => void;
}

/**
 * The linked flag from the server outranks the local attempt: once it is true, the link button and
 * any instruction disappear, even though the attempt is still in the list's state.
 */
function MemberBridge({ bridge, attempt, running, onLink, onRefresh }: MemberBridgeProps) {
  const { id, botUsername, chatName, syncLabel, linked } = bridge;
  return (
    <li data-testid="telegram-member-bridge">
      <div className="tie">
        <span className="strong">@{botUsername}</span>
        <RoomName name={`· ${chatName ?? "Telegram chat"}`}>{syncLabel}</RoomName>
        {linked ? (
          <StateLabel tone="ok" icon={Check} data-testid="telegram-linked">
            Linked
          </StateLabel>
        ) : (
          <Button
            kind="quiet"
            small
            flush="end"
            data-testid="telegram-member-link"
            busy={running === id}
            disabled={running !== null && running !== id}
            onClick={onLink}
          >
            Link my Telegram account
          </Button>
        )}
      </div>
      {!linked && attempt.instruction && (
        <div className="tie">
          <span className="mono grow joins-instruction" data-testid="telegram-link-instruction">
            {attempt.instruction}
          </span>
          {onRefresh && (
            <Button kind="quiet" small flush="end" disabled={running !== null} onClick={onRefresh}>
              I have sent it
            </Button>
          )}
        </div>
      )}
      {attempt.error && (
        <FieldNote error className="joins-text">
          {attempt.error}
        </FieldNote>
      )}
    </li>
  );
}
