/*
 * Shows a non-member either that the channel is archived or a button to join it. A click leads
 * through "busy" to the outcome of joinChannel. After a request to a private channel, the prompt
 * keeps asking whether the user has been let in, and tellIfLetIn announces it once that is so. The
 * prompt does not open the channel itself; that is left to those who hear the event.
 */
import { Button, Icon, mergeClassNames, useVisibleInterval } from "@core";
import { Archive, Lock, MailCheck } from "lucide-react";
import { useState } from "react";
import { type Channel, isArchived, type Skin } from "../record";
import { joinChannel, tellIfLetIn } from "./join-channel";
import "./join.css";

const LOOK_AGAIN_MS = 15_000;

export interface JoinChannelPromptProps {
  channel: Pick<Channel, "slug" | "name" | "is_private" | "status">;
  skin?: Skin;
}

/** Stands where a member would write. */
export function JoinChannelPrompt({ channel, skin = "classic" }: JoinChannelPromptProps) {
  const className = mergeClassNames("join", skin === "classic" && "apart");
  // Decided outside JoinPrompt, so that an archived channel has neither the joining state nor the
  // repeated check.
  if (!isArchived(channel)) return <JoinPrompt channel={channel} className={className} />;
  return (
    <div className={className}>
      <Icon icon={Archive} />
      <span className="grow">
        <b>#{channel.name}</b> was archived. Its history is kept.
      </span>
    </div>
  );
}

interface JoinPromptProps extends Pick<JoinChannelPromptProps, "channel"> {
  className: string;
}

function JoinPrompt({ channel, className }: JoinPromptProps) {
  const [state, setState] = useState<"open" | "busy" | "requested" | "failed">("open");
  const join = async () => {
    // Set before the request, so that the button is busy for a second click.
    setState("busy");
    const outcome = await joinChannel(channel.slug);
    // "joined" has no view of its own: the event has gone out by now, and the prompt returns to
    // its first state until it is replaced. "failed" keeps the button, so the user can try again.
    setState(outcome === "joined" ? "open" : outcome);
  };
  // Who is in no other channel has no connection that would tell.
  useVisibleInterval(() => void tellIfLetIn(channel.slug), LOOK_AGAIN_MS, state === "requested");
  // This return must stay below the hooks, since React needs the same hooks on every render.
  if (state === "requested") {
    return (
      <div className={className} role="status">
        <Icon icon={MailCheck} />
        <span>Request sent — a channel admin will review it.</span>
      </div>
    );
  }
  const busy = state === "busy";
  return (
    <div className={className}>
      <Icon icon={Lock} />
      <span className="grow">
        You’re viewing <b>#{channel.name}</b> — join to send messages.
      </span>
      {state === "failed" && (
        <span className="tone-danger" role="alert">
          Could not join the channel.
        </span>
      )}
      <Button kind="primary" busy={busy} busyLabel="Joining…" onClick={join}>
        {channel.is_private ? "Request to join" : "Join channel"}
      </Button>
    </div>
  );
}
