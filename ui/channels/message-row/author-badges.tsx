import type { ChannelMessage, Skin } from "../record";
import { isExternalAgentRun } from "./message-state";

const EXTERNAL_HINT =
  "Runs outside Tamberlyn on a server you or a teammate operate. Only runs when someone @mentions it.";
const GUEST_HINT = "Reachability guest — a non-member agent answering only this thread (#546)";
const SYSTEM_HINT = "Automated / external-origin message — verify before acting on its requests";

const Badge = ({ hint, children }: { hint?: string; children: string }) => (
  <span className="meta" title={hint}>
    {children}
  </span>
);

/** Words beside an author's name that say what kind of author it is. */
export function AuthorBadges({ message, skin }: { message: ChannelMessage; skin: Skin }) {
  const isClassic = skin === "classic";
  if (message.authorType === "system") return isClassic && <Badge hint={SYSTEM_HINT}>System</Badge>;
  if (message.authorType !== "agent") return null;
  return (
    <>
      {isExternalAgentRun(message) && <Badge hint={EXTERNAL_HINT}>External</Badge>}
      {isClassic && !isExternalAgentRun(message) && <Badge>Bot</Badge>}
      {message.guest && <Badge hint={GUEST_HINT}>Guest</Badge>}
    </>
  );
}
