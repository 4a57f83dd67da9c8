/*
 * Shows a member in a dialog placed beside the name that was pressed, with presence, email and a
 * button for a direct message. The card is first rendered hidden, measured, and then given its
 * place. Escape and a press beside the card both end in `onClose`, as does a conversation that was
 * opened. Nothing here looks a member up: the record and the presence come in as props.
 */
import {
  Avatar,
  Button,
  FieldNote,
  FocusTrapDialog,
  mergeClassNames,
  OverlayPortal,
  onPressBeside,
  useWrites,
} from "@core";
import { type CSSProperties, useLayoutEffect, useRef, useState } from "react";
import { SafeLink } from "../../agents";
import type { ChannelMember } from "../record";
import { profileCardPlace } from "./card-place";
import { openDirectMessage } from "./direct-message";
import { presenceText } from "./member-name-lines";
import "./members.css";

export interface MemberProfileCardProps {
  member: ChannelMember;
  /** Where the name stands. */
  anchorRect: DOMRect;
  isOnline: boolean;
  /**
   * Without it nobody counts as the user themselves, so the Message button shows.
   */
  currentUserId?: string;
  /** Shows the presence by the new look's marks. */
  cues?: boolean;
  onClose: () => void;
}

/** Who wrote a message, where no profile can open beside the messages. */
export function MemberProfileCard(props: MemberProfileCardProps) {
  const { member, anchorRect, isOnline, currentUserId, cues, onClose } = props;
  const { member_id: id, name, email, role } = member;
  const isAdmin = role === "admin";
  const card = useRef<HTMLDivElement>(null);
  // Hidden by `visibility` and not by `display`, because the card needs a layout for its size to
  // be measured.
  const [place, setPlace] = useState<CSSProperties>({ visibility: "hidden" });
  // A layout effect runs before the browser paints, so the card is not seen in a wrong place. It
  // runs again when `anchorRect` is another object.
  useLayoutEffect(() => {
    // Without an element both sizes count as 0 and the placing still works.
    const { offsetWidth: width = 0, offsetHeight: height = 0 } = card.current ?? {};
    setPlace(profileCardPlace(anchorRect, { width, height }, { width: innerWidth, height: innerHeight }));
  }, [anchorRect]);
  const writes = useWrites();
  // `onClose` is handed to the write as its follow-up instead of being called here, so a failure
  // leaves the card open and its error shows below the button. The key "dm" is the one that
  // `writes.running` asks for.
  const message = () =>
    void writes.write("dm", () => openDirectMessage(id, "Could not start conversation", true), onClose);

  return (
    <OverlayPortal>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: Escape does the same for the keyboard */}
      <div className="card-backdrop" onMouseDown={onPressBeside(onClose)}>
        <FocusTrapDialog
          ref={card}
          role="dialog"
          aria-modal
          aria-label={`${name} profile`}
          className="tq-menu member-card profile-card"
          style={place}
          onEscapeKeyDown={onClose}
        >
          <div className="member-card-head">
            <Avatar
              id={id}
              name={name}
              online={isOnline}
              label={isOnline ? "Online" : "Offline"}
              style={{ "--avatar": "48px" }}
            />
            <div className="member-names">
              <div className="member-name">
                {name} {isAdmin && <span className="meta">Admin</span>}
              </div>
              <div className="state">
                {cues && <span className={mergeClassNames("dot", isOnline ? "tone-ok" : "faint")} />}
                {presenceText(isOnline)}
              </div>
            </div>
          </div>
          {id !== currentUserId && (
            <Button busy={writes.running("dm")} busyLabel="Opening…" onClick={message}>
              Message
            </Button>
          )}
          {writes.error && <FieldNote error>{writes.error}</FieldNote>}
          {(email || isAdmin) && (
            <div className="card-facts">
              {isAdmin && <div>Admin · Workspace</div>}
              {email && <SafeLink href={`mailto:${email}`}>{email}</SafeLink>}
            </div>
          )}
        </FocusTrapDialog>
      </div>
    </OverlayPortal>
  );
}
