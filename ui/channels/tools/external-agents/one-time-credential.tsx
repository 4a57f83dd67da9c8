import { Icon } from "@core";
import { KeyRound } from "lucide-react";
import type { ReactNode } from "react";
import "./external-agents.css";

/** The frame of a key that nobody will see again. */
export const OneTimeCredential = ({ title, children }: { title: string; children: ReactNode }) => (
  <div className="ask waits guest-once">
    <div className="ask-title">
      <Icon icon={KeyRound} className="tone-attention" />
      {title}
    </div>
    {children}
  </div>
);
