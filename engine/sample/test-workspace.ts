import { type AppScreen, appsIn } from "../apps/apps";
import { newId } from "../core/ids";
import { hashPassword } from "../core/passwords";
import type { Engine } from "../engine";

/** People and channels that a test wants to find, beside the sample or in its place. */
export interface ExtraWorkspace {
  people?: { email: string; password: string; name: string; role?: "admin" | "user" }[];
  channels?: {
    name: string;
    isPrivate?: boolean;
    /** E-mail addresses; the first one is the channel's admin. Everybody that was added, when it is left out. */
    members?: string[];
    /** How many messages it holds already. */
    messages?: number;
  }[];
  /** In place of what the apps of the sample publish. */
  screens?: AppScreen[];
}

/** Adds what is not there yet, so that an engine can be started again with the same wishes. */
export async function addWorkspace(
  engine: Engine,
  { people = [], channels = [], screens = [] }: ExtraWorkspace,
): Promise<void> {
  for (const screen of screens) appsIn(engine.store).screens.put("", screen);
  const added = people.filter(({ email }) => !engine.people.byEmail(email));
  // Hashing is slow by design, and tests like to give everybody the same password.
  const passwords = [...new Set(added.map(({ password }) => password))];
  const hashes = await Promise.all(passwords.map(hashPassword));
  for (const { password, ...person } of added)
    engine.people.add({ ...person, passwordHash: hashes[passwords.indexOf(password)] });
  for (const { name, isPrivate, members = people.map(({ email }) => email), messages = 0 } of channels)
    engine.store.write(() => {
      if (engine.store.get("SELECT 1 FROM channels WHERE name = ?", name)) return;
      const ids = members.flatMap((email) => engine.people.byEmail(email)?.id ?? []);
      const createdAt = new Date(Date.now() - (messages + 1) * 1000).toISOString();
      const channel = engine.channels.create({ name, isPrivate, createdBy: ids[0] ?? null, createdAt });
      for (const [index, id] of ids.entries())
        engine.channels.addMember(channel.id, {
          id,
          type: "user",
          role: index ? "member" : "admin",
          joinedAt: createdAt,
        });
      if (messages) addMessages(engine, channel.id, ids, messages);
    });
}

/** One message a second up to now, by the members in turn. */
function addMessages(engine: Engine, channelId: string, authors: string[], count: number): void {
  const names = authors.map((id) => engine.people.byId(id)?.name ?? "Somebody");
  const start = Date.now() - count * 1000;
  function* rows() {
    for (let index = 0; index < count; index++) {
      const author = index % Math.max(1, authors.length);
      const at = new Date(start + index * 1000).toISOString();
      const text = `Reading ${index + 1}: ${((index * 7) % 150) / 10} °C in the row.`;
      yield [newId("cmsg"), channelId, authors[author] ?? "usr_nobody", names[author] ?? "Somebody", text, at];
    }
  }
  engine.store.runMany(
    `INSERT INTO messages (id, channel_id, author_id, author_type, author_name, content, mentions, created_at, broadcast)
     VALUES (?, ?, ?, 'user', ?, ?, '[]', ?, 0)`,
    rows(),
  );
  engine.store.run(
    "UPDATE channels SET last_message_at = ? WHERE id = ?",
    new Date(start + (count - 1) * 1000).toISOString(),
    channelId,
  );
}
