/*
 * Serves the talk under a task, and a person's notifications about it, over HTTP. A new comment is
 * stored through boards and then handed with its task to taskWork.hear. Changes and removals pass
 * through one ownership check, and both tell the boards of the change. Notifications are kept
 * under the person's id, and their text is drawn from the comment when they are read.
 */
import { z } from "zod";
import type { Api } from "../core/api";
import { wordsUpTo } from "../core/names";
import { notAllowed, notFound } from "../core/refusal";
import type { Engine } from "../engine";
import type { Person } from "../people/people";
import { boardRoutes, WithMeta } from "./board-api";
import type { Comment, Notification } from "./task";

const content = wordsUpTo(50_000).trim().min(1);

/** Nothing here gives a comment reactions or files, but the pages read both lists. */
const shown = (comment: Comment) => ({ ...comment, reactions: [], attachments: [] });

export function registerTaskTalk(api: Api, engine: Engine): void {
  const { boards, store, taskWork } = engine;
  const on = boardRoutes(api, engine.keys);

  on("GET /api/crewline/comments/task/:id", ({ params }) =>
    boards.comments.list(boards.taskOrRefuse(params.id).id).map(shown),
  );

  on("POST /api/crewline/comments/task/:id", ({ person, params, body }) => {
    const wanted = body({ content, parentId: z.string().nullish() });
    const task = boards.taskOrRefuse(params.id);
    // Replies stay one level deep. If B answers A and somebody answers B, the new comment gets A's
    // id as parentId, because B's own parentId wins over B's id.
    const parent = boards.comments.get(wanted.parentId ?? "", task.id);
    if (wanted.parentId && !parent) throw notFound("comment");
    const comment = boards.comment(task, {
      authorId: person.id,
      authorName: person.name,
      authorType: "human",
      content: wanted.content,
      // A reply to a reply stands under the same comment.
      parentId: parent ? (parent.parentId ?? parent.id) : null,
    });
    taskWork.hear(task, comment, person);
    return shown(comment);
  });

  // An edited comment shows its present words here, cut to 200 characters. Where the comment is
  // gone, the message stored with the note stands.
  const told = (note: Notification): Notification => {
    const comment = boards.comments.get(note.metadata.commentId ?? "");
    return comment ? { ...note, message: `${comment.authorName}: ${comment.content.slice(0, 200)}` } : note;
  };

  const own = (person: Person, id: string) => {
    const comment = boards.comments.get(id);
    if (!comment) throw notFound("comment");
    if (comment.authorId !== person.id) throw notAllowed("Only its author can change a comment.");
    return comment;
  };

  on("PUT /api/crewline/comments/:id", ({ person, params, body }) => {
    const comment = { ...own(person, params.id), ...body({ content }), isEdited: true };
    boards.keepComment(comment);
    boards.tellOfChange(boards.taskOrRefuse(comment.taskId));
    return shown(comment);
  });

  on("DELETE /api/crewline/comments/:id", ({ person, params }) => {
    const { id, taskId } = own(person, params.id);
    // One pass finds them all, since nothing hangs deeper than one level.
    const replies = boards.comments.list(taskId).filter(({ parentId }) => parentId === id);
    store.write(() => {
      boards.comments.remove(id);
      // They are others' words.
      for (const reply of replies) boards.keepComment({ ...reply, parentId: null });
      boards.tellOfChange(boards.taskOrRefuse(taskId));
    });
  });

  on("GET /api/crewline/notifications", ({ person, query }) => {
    // A limit that is missing or out of range becomes 50 rather than the nearest bound: 500 gives
    // 50, not 200.
    const wanted = query({ unread: z.string().optional(), limit: z.coerce.number().int().min(1).max(200).catch(50) });
    const all = boards.notifications.list(person.id).reverse();
    const unread = all.filter(({ isRead }) => !isRead);
    // The count covers all unread notes, not just those sent. Cutting to the limit before told
    // spares looking up comments that nobody will see.
    return new WithMeta((wanted.unread === "true" ? unread : all).slice(0, wanted.limit).map(told), {
      unreadCount: unread.length,
    });
  });

  on("PATCH /api/crewline/notifications/:id/read", ({ person, params }) => {
    const note = boards.notifications.get(params.id, person.id);
    if (!note) throw notFound("notification");
    boards.notifications.put(person.id, { ...note, isRead: true });
  });

  on("POST /api/crewline/notifications/read-all", ({ person }) => {
    store.write(() => {
      for (const note of boards.notifications.list(person.id))
        if (!note.isRead) boards.notifications.put(person.id, { ...note, isRead: true });
    });
  });
}
