/*
 * Keeps the state behind a channel's board alerts: the loaded boards and links, the draft of the
 * form, and a question that may need an answer before a save. A save fetches the current links,
 * judges from them whether the board may be linked, and then links it, fails, or hands back the
 * question. A confirmed save goes through the same check again. Saving and removing share one
 * write key, and each loads the links again once it is done.
 */
import { canActAsAdmin, dropKeptText, invalidate, useKeptTexts, useLoaded, useLooksAgain, useWrites } from "@core";
import { useState } from "react";
import { isCrewlineConfigured, listCrewlineChannelLinks } from "../../../crewline";
import {
  type AlertKinds,
  BOARD_ALERTS,
  boardAlertLabel,
  boardAlertState,
  boardBlockedText,
  boardMoveConfirmText,
  crewlineAlertErrorText,
  FIRST_KINDS,
  linkBoard,
  unlinkBoard,
} from "./board-alerts";
import { CONNECTORS } from "./connectors-client";

/**
 * The draft is kept as texts, so each switch becomes one here and is read back as a boolean where
 * kinds is made; the two have to agree.
 */
const textsOf = ({ create, status, comment }: AlertKinds) => ({
  create: create ? "on" : "",
  status: status ? "on" : "",
  comment: comment ? "on" : "",
});
const EMPTY = { boardId: "", ...textsOf(FIRST_KINDS) };

/** Which boards tell a channel what happens on them, and the form for one more. */
export function useBoardAlerts(slug: string) {
  const isConfigured = isCrewlineConfigured();
  const loaded = useLoaded(isConfigured ? "all" : null, BOARD_ALERTS, {
    failure: "Failed to load Crewline data",
  });
  useLooksAgain(() => void loaded.reload({ quiet: true }));
  const { error, running, write, clearError } = useWrites();
  const [isOpen, setOpen] = useState(false);
  // Has the slug in it, so each channel has a draft of its own.
  const keptAs = `board-alerts:${slug}`;
  const { fields, change: set } = useKeptTexts(keptAs, EMPTY);
  const { boardId } = fields;
  const kinds = { create: fields.create !== "", status: fields.status !== "", comment: fields.comment !== "" };
  /** Asks whether a board's alerts may leave the channel that has them. It may come once another board is chosen. */
  const [question, setQuestion] = useState<{ boardId: string; text: string } | null>(null);
  const { boards = [], links = [] } = loaded.value ?? {};

  /** One change at a time: a link that is being removed must not be made again meanwhile. */
  const change = <T>(send: () => Promise<T>, fallback: string, onDone: (answer: T) => void) =>
    void write(
      "links",
      () =>
        send().catch((failure: unknown) => {
          throw new Error(crewlineAlertErrorText(failure, fallback));
        }),
      onDone,
    );
  // Both cancelling and a finished save end here, so neither leaves a draft behind for the next
  // opening.
  const close = () => {
    setOpen(false);
    dropKeptText(keptAs);
    setQuestion(null);
  };

  /** Links the board, or gives back what has to be asked first. */
  const link = async (isMoveConfirmed: boolean): Promise<string | null> => {
    // Fetched anew, since another channel may have taken the board after the page was loaded. The
    // links on show are replaced by these as well.
    const current = await listCrewlineChannelLinks();
    loaded.change((before) => ({ ...before, links: current }));
    const state = boardAlertState(boardId, slug, current, canActAsAdmin());
    // Comes before the confirmation is looked at: a board that became blocked after the question
    // still ends in an error.
    if (state.kind === "blocked") throw new Error(boardBlockedText(state.channel));
    if (state.kind === "movable" && !isMoveConfirmed) return boardMoveConfirmText(state.channel);
    setQuestion(null);
    await linkBoard({ slug, boardId, boardName: boardAlertLabel(boardId, boards), kinds });
    return null;
  };

  return {
    isConfigured,
    loaded,
    boards,
    own: links.filter(({ qor_channel }) => qor_channel === slug),
    error,
    busy: running(),
    isOpen,
    open: () => setOpen(true),
    close,
    boardId,
    // The question belongs to the board it was asked about and the error to an earlier try, so a
    // new choice clears both.
    choose(id: string) {
      set({ boardId: id });
      setQuestion(null);
      clearError();
    },
    kinds,
    setKinds: (next: AlertKinds) => set(textsOf(next)),
    question: question?.boardId === boardId ? question.text : null,
    declineMove: () => setQuestion(null),
    save: (isMoveConfirmed = false) =>
      change(
        () => link(isMoveConfirmed),
        "Save failed",
        (asked) => {
          // A text means that nothing was linked: the form stays open, draft and all, and asks.
          // Only null goes on to close it and to refresh the links and the channel's connectors.
          if (asked) return setQuestion({ boardId, text: asked });
          close();
          void loaded.reload();
          invalidate(CONNECTORS, slug);
        },
      ),
    remove: (id: string) =>
      change(
        () => unlinkBoard(id),
        "Remove failed",
        () => void loaded.reload(),
      ),
  };
}

export type BoardAlerts = ReturnType<typeof useBoardAlerts>;
