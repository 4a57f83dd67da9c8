/*
 * Picks the badges beside a name by the author's type first and the skin second, so people get
 * none in either skin.
 */
import type { ChannelMessage, Skin } from "../record";
import { AuthorBotBadge, ExternalAgentMessageBadge } from "../tools/external-agents/agent-badges";

const GUEST_HINT = "Reachability guest — a non-member agent answering only this thread (#546)";
const SYSTEM_HINT = "Automated / external-origin message — verify before acting on its requests";

const Badge = ({ hint, children }: { hint: string; children: string }) => (
  <span className="meta" title={hint}>
    {children}
  </span>
);

/** Words beside an author's name that say what kind of author it is. */
export function AuthorBadges({ message, skin }: { message: ChannelMessage; skin: Skin }) {
  const isClassic = skin === "classic";
  // Outside the classic skin this returns false, for which React draws nothing.
  if (message.authorType === "system") return isClassic && <Badge hint={SYSTEM_HINT}>System</Badge>;
  // Past this line the author is an agent, so a guest flag on a person's message has no effect.
  if (message.authorType !== "agent") return null;
  return (
    <>
      {isClassic ? (
        <AuthorBotBadge metadata={message.metadata} />
      ) : (
        <ExternalAgentMessageBadge metadata={message.metadata} />
      )}
      {message.guest && <Badge hint={GUEST_HINT}>Guest</Badge>}
    </>
  );
}
