/*
 * Shows the channel's options behind an icon button that opens a menu anchored to it. The items
 * come from channelOptionsItems, and a copy that succeeds is reported on the button itself, whose
 * icon turns into a check, and in words through announce.
 */
import { announce, IconButton, Menu, useCopied, useMenuButton } from "@core";
import { Check, Ellipsis } from "lucide-react";
import { useEffect } from "react";
import { type ChannelOptionsProps, type CopiedPart, channelOptionsItems } from "./channel-options";

const COPIED_TEXTS: Record<CopiedPart, string> = { name: "Name copied", link: "Link copied" };

/** The menu of the channel on screen. */
export function ChannelOptionsButton(props: ChannelOptionsProps) {
  const { button, menu } = useMenuButton();
  const { copied, copy } = useCopied<CopiedPart>();
  useEffect(() => {
    // `copied` falls back to null once its moment is over, and the test keeps that change from
    // being announced.
    if (copied) announce(COPIED_TEXTS[copied]);
  }, [copied]);
  return (
    <>
      <IconButton
        icon={copied ? Check : Ellipsis}
        className={copied ? "tone-ok" : undefined}
        label="Channel options"
        {...button}
      />
      {menu && (
        <Menu
          label="Channel options"
          placement="bottom-end"
          items={channelOptionsItems({ ...props, copy })}
          {...menu}
        />
      )}
    </>
  );
}
