import { announce, IconButton, Menu } from "@core";
import { Check, Ellipsis } from "lucide-react";
import { useEffect, useRef, useState } from "react";
import { type ChannelOptionsProps, type CopiedPart, channelOptionsItems } from "./channel-options";
import { useCopied } from "./use-copied";

const COPIED_TEXTS: Record<CopiedPart, string> = { name: "Name copied", link: "Link copied" };

/** The menu of the channel on screen. */
export function ChannelOptionsButton(props: ChannelOptionsProps) {
  const button = useRef<HTMLButtonElement>(null);
  const [isOpen, setOpen] = useState(false);
  const { copied, copy } = useCopied<CopiedPart>();
  useEffect(() => {
    if (copied) announce(COPIED_TEXTS[copied]);
  }, [copied]);
  return (
    <>
      <IconButton
        ref={button}
        icon={copied ? Check : Ellipsis}
        className={copied ? "tone-ok" : undefined}
        label="Channel options"
        aria-haspopup="menu"
        aria-expanded={isOpen}
        data-channel-menu-trigger=""
        onClick={() => setOpen(!isOpen)}
      />
      {isOpen && button.current && (
        <Menu
          label="Channel options"
          anchor={button.current}
          placement="bottom-end"
          returnFocusTo={button.current}
          ignoreSelector="[data-channel-menu-trigger]"
          onClose={() => setOpen(false)}
          items={channelOptionsItems({ ...props, copy })}
        />
      )}
    </>
  );
}
