import { Icon, stripControlChars } from "@core";
import { Info } from "lucide-react";
import type { ChannelMessage, Skin } from "../record";

/** What the program itself says in a channel. */
export const SystemLine = ({ message, skin }: { message: ChannelMessage; skin: Skin }) => (
  <div className="system-line">
    {skin === "new" && (
      <span className="mark">
        <Icon icon={Info} size="sm" />
      </span>
    )}
    <span className="grow">{stripControlChars(message.content)}</span>
  </div>
);
