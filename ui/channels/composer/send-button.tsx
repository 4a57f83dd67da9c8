/*
 * Draws the button that calls the composer's send, with the given icon; it is disabled while
 * canSend is false.
 */
import { IconButton } from "@core";
import type { LucideIcon } from "lucide-react";
import type { Composer } from "./use-composer";

export const SendButton = ({ composer, icon }: { composer: Composer; icon: LucideIcon }) => (
  <IconButton
    icon={icon}
    className="send"
    label="Send message"
    tooltip={false}
    title="Send"
    disabled={!composer.canSend}
    onClick={composer.send}
  />
);
