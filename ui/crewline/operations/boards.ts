/*
 * Lists, creates and links boards by pairing each path with its parser.
 */
import { type CrewlineChannelLink, parseBoardColumns, parseChannelLink, parseCrewlineBoard } from "../records";
import { askList, askOne, at, tell, tellFor } from "./ask";

/**
 * `parseCrewlineBoard` takes a name as second argument; here it gets none.
 */
export const listCrewlineBoards = () => askList("/boards", (board) => parseCrewlineBoard(board));

export const getCrewlineBoardColumns = (boardId: string) => askOne(at`/boards/${boardId}`, parseBoardColumns);

/**
 * The name goes out with the request and also to the parser, beside the board that came back.
 */
export const createCrewlineBoard = (name: string) =>
  tellFor("POST", "/boards", { name }, (board) => parseCrewlineBoard(board, name));

export const listCrewlineChannelLinks = () => askList("/qor-channel-links", parseChannelLink);

/** `webhook_url` is where the boards send what the channel is to hear. */
export const putCrewlineChannelLink = (
  boardId: string,
  link: Omit<CrewlineChannelLink, "board_id"> & { webhook_url: string },
) => tell("PUT", at`/qor-channel-links/${boardId}`, link);

/**
 * Resolves with the raw answer, which no parser has checked.
 */
export const deleteCrewlineChannelLink = (boardId: string) => tell("DELETE", at`/qor-channel-links/${boardId}`);
