import { Avatar, Icon, mergeClassNames } from "@core";
import { Hash, Lock } from "lucide-react";
import type { Ref } from "react";
import { type Channel, isDirectMessage } from "../record";

/** A lock for a private channel, a hash sign for any other. */
export const ChannelMark = ({ channel }: { channel: Channel }) => <Icon icon={channel.is_private ? Lock : Hash} />;

export interface ChannelTitleProps {
  channel: Channel;
  /** Opens the channel's details. */
  onOpen?: () => void;
  ref?: Ref<HTMLButtonElement>;
}

/** The name of a channel or of the person on the other side. */
export function ChannelTitle({ channel, onOpen, ref }: ChannelTitleProps) {
  const isDm = isDirectMessage(channel);
  const name = (
    <>
      {isDm ? (
        <Avatar size="sm" id={channel.peer_id || channel.id} name={channel.name} />
      ) : (
        <ChannelMark channel={channel} />
      )}
      <span className="cut">{channel.name}</span>
    </>
  );
  return onOpen ? (
    <h2 className="head-name">
      <button
        ref={ref}
        type="button"
        className="head-title"
        title="Channel details"
        aria-haspopup="dialog"
        onClick={onOpen}
      >
        {name}
      </button>
    </h2>
  ) : (
    <h2 className={mergeClassNames("head-title", isDm && "person")}>{name}</h2>
  );
}
