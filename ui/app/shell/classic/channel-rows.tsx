/*
 * Lists the channels the user is a member of, folded to a fixed number, with a dialog for creating
 * a new one. Rows, failure state, reload and add come from the channels prop; only the fold and
 * the open dialog are local state. LoadedRows receives the loading, error and empty cases, and a
 * click on a row hands the channel to onSelect.
 */
import { Count, Row } from "@core";
import { Hash, Lock } from "lucide-react";
import { useState } from "react";
import { type Channel, isMember } from "../../../channels";
import { CreateChannelModal } from "../dialogs";
import type { ChannelLists } from "../model/use-channel-lists";
import { LoadedRows } from "./loaded-rows";
import { SectionHead } from "./section-head";

const MOST_CHANNELS = 10;

export interface ChannelRowsProps {
  channels: ChannelLists["channels"];
  activeSlug: string | null;
  unreads: Readonly<Record<string, number>>;
  onSelect: (channel: Channel) => void;
}

export function ChannelRows({ channels, activeSlug, unreads, onSelect }: ChannelRowsProps) {
  const [unfolded, setUnfolded] = useState(false);
  const [creating, setCreating] = useState(false);
  const { rows, failed, reload, add } = channels;
  const all = rows?.filter(isMember) ?? [];
  // Rows win over a failure: if a reload fails while older rows are there, neither loading nor
  // error is set and the list stays. The error needs both a failure and no rows.
  const loaded = {
    loading: !rows && !failed,
    error: !rows && failed ? "Could not load the channels." : null,
    reload,
  };
  // With 14 channels this is 4. Unlike the agents, a selected channel beyond the tenth is not
  // pulled into the folded list.
  const hidden = all.length - MOST_CHANNELS;

  return (
    <div className="side-group">
      <SectionHead
        label="Channels"
        count={all.length || undefined}
        add={{ label: "Create new channel", onClick: () => setCreating(true) }}
      />
      <LoadedRows loaded={loaded} isEmpty={all.length === 0} empty="No channels yet">
        {(unfolded ? all : all.slice(0, MOST_CHANNELS)).map((channel) => {
          const active = channel.slug === activeSlug;
          // The open channel never shows as unread, whatever its count; it shows its member count
          // instead.
          const unread = active ? 0 : (unreads[channel.slug] ?? 0);
          return (
            <Row
              key={channel.id}
              icon={channel.is_private ? Lock : Hash}
              label={channel.name}
              active={active}
              unread={unread > 0}
              trailing={unread > 0 ? <Count value={unread} /> : <span className="meta">{channel.member_count}</span>}
              onClick={() => onSelect(channel)}
            />
          );
        })}
      </LoadedRows>
      {hidden > 0 && (
        <button type="button" className="more-row meta" onClick={() => setUnfolded(!unfolded)}>
          {unfolded ? "Show less" : `Show more (${hidden})`}
        </button>
      )}
      {creating && (
        <CreateChannelModal
          onClose={() => setCreating(false)}
          onCreated={(channel) => {
            setCreating(false);
            // The new channel is added to the list before it is selected, so its row need not wait
            // for a reload.
            add(channel);
            onSelect(channel);
          }}
        />
      )}
    </div>
  );
}
