/*
 * Keeps the state and handlers behind the actions on a directory channel: open, join, add agents
 * and ask about it. Outcomes are told in notes keyed by the channel's slug. A join is shown before
 * the server answers and taken back when it fails or only becomes a request. Adding agents first
 * loads the members to check the user's right, then fills `adding`, which stays set until
 * `closeAdding` or `added` clears it.
 */
import { bridge, failureText, getUserData, isUserAdmin, ORCHESTRATOR_SLUG, openPlace } from "@core";
import { useRef, useState } from "react";
import { handQuestionToAgent } from "../../channels";
import {
  type DirectoryChannel,
  type DirectoryChannelMember,
  joinDirectoryChannel,
  loadChannelMembers,
} from "./channel-directory-client";
import { channelHandoffDraft } from "./channel-directory-rules";
import { useRowNotes } from "./row-note";

const isChannelAdmin = (members: readonly DirectoryChannelMember[]) => {
  const userId = getUserData()?.id;
  return members.some(({ member_id, role }) => member_id === userId && role === "admin");
};

export interface AddingMembers {
  slug: string;
  name: string;
  memberIds: string[];
}

/** What can be done with a channel of the directory. */
export function useChannelActions() {
  const { notes, note } = useRowNotes();
  const [joinedHere, setJoinedHere] = useState<ReadonlySet<string>>(new Set());
  const [checking, setChecking] = useState<string | null>(null);
  const [adding, setAdding] = useState<AddingMembers | null>(null);
  // Refs change at once, whereas state is seen only after a render, so a quick second click is
  // already turned away. The set works per slug and lets different channels be joined side by
  // side; `isChecking` admits one member check at a time for the whole list.
  const joining = useRef(new Set<string>());
  const isChecking = useRef(false);

  // Starts from the previous set, so overlapping joins of different channels do not undo each
  // other's marks.
  const showJoined = (slug: string, joined: boolean) =>
    setJoinedHere((before) => new Set(joined ? [...before, slug] : [...before].filter((other) => other !== slug)));

  const open = ({ slug }: DirectoryChannel) => {
    if (!openPlace({ kind: "channel", slug })) note(slug, "err", "Could not open the channel. Try again.");
  };

  const join = async (channel: DirectoryChannel) => {
    const { slug } = channel;
    if (joining.current.has(slug)) return;
    joining.current.add(slug);
    note(slug);
    showJoined(slug, true);
    try {
      if ((await joinDirectoryChannel(slug)) === "requested") {
        showJoined(slug, false);
        note(slug, "info", "Request sent. A channel admin will review it.");
      } else {
        // The channel opens all the same; the list follows at its next round.
        await bridge()
          ?.refreshChannels?.()
          .catch(() => undefined);
        // Reached also when the refresh fails or the bridge offers none. If the channel then
        // cannot be opened, the note says so but the channel stays marked as joined.
        open(channel);
      }
    } catch (failure) {
      showJoined(slug, false);
      note(slug, "err", failureText(failure, "Could not join the channel."));
    } finally {
      joining.current.delete(slug);
    }
  };

  const addAgent = async ({ slug, name }: DirectoryChannel) => {
    if (isChecking.current) return;
    isChecking.current = true;
    note(slug);
    setChecking(slug);
    try {
      const members = await loadChannelMembers(slug);
      // A user admin passes without being a member. The members are still needed, as their ids go
      // into `adding`.
      if (isUserAdmin() || isChannelAdmin(members)) {
        setAdding({ slug, name, memberIds: members.map(({ member_id }) => member_id) });
      } else note(slug, "info", "Only channel admins can add agents to this channel.");
    } catch (failure) {
      note(slug, "err", failureText(failure, "Could not check the channel members."));
    } finally {
      isChecking.current = false;
      setChecking(null);
    }
  };

  const ask = (channel: DirectoryChannel) => {
    note(channel.slug);
    if (!handQuestionToAgent(ORCHESTRATOR_SLUG, channelHandoffDraft(channel))) {
      note(channel.slug, "err", "Could not open the chat. Try again.");
    }
  };

  return {
    notes,
    joinedHere,
    checking,
    adding,
    open,
    join,
    addAgent,
    ask,
    closeAdding: () => setAdding(null),
    added(slug: string) {
      note(slug, "ok", "Updated the members of this channel.");
      setAdding(null);
    },
  };
}
