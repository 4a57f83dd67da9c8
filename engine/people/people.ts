import { handleOf, newId } from "../core/ids";
import type { Store } from "../core/store";
import { signInOf, type UserClaims } from "../core/tokens";
import type { Rename } from "./names";

export interface Person {
  id: string;
  name: string;
  /** The handle under which others mention this person. */
  slug: string;
  email: string;
  role: "admin" | "user";
  status: "active" | "disabled";
  password_hash: string | null;
  /** Whether it is the one that the engine prints at its start; null until that has been tried. */
  has_common_password: number | null;
  avatar_url: string | null;
  created_at: string;
  last_login_at: string | null;
  slack_linked_at: string | null;
  activity_read_at: string | null;
  /** The last activity that was read then though it is dated later: the time of day had been set back. */
  activity_read_ahead: number;
  passwords_before: number;
  /** The sign-in in which the password was chosen. */
  kept_sign_in: string | null;
}

export interface NewPerson {
  id?: string;
  name: string;
  email: string;
  role?: Person["role"];
  status?: Person["status"];
  passwordHash?: string | null;
  createdAt?: string;
}

export class People {
  constructor(
    private readonly store: Store,
    private readonly rename: Rename,
  ) {}

  byId(id: string): Person | undefined {
    return this.store.get<Person>("SELECT * FROM users WHERE id = ?", id);
  }

  byEmail(email: string): Person | undefined {
    return this.store.get<Person>("SELECT * FROM users WHERE email = ?", email.trim());
  }

  all(): Person[] {
    return this.store.all<Person>("SELECT * FROM users ORDER BY name COLLATE NOCASE, id");
  }

  /** Everybody who can take part, by name. */
  active(): Person[] {
    return this.store.all<Person>("SELECT * FROM users WHERE status = 'active' ORDER BY name COLLATE NOCASE, id");
  }

  add(person: NewPerson): Person {
    const id = person.id ?? newId("usr");
    this.store.run(
      `INSERT INTO users (id, name, slug, email, role, status, password_hash, created_at)
       VALUES (?, ?, ?, ?, ?, ?, ?, ?)`,
      id,
      person.name,
      handleOf(person.name),
      person.email,
      person.role ?? "user",
      person.status ?? "active",
      person.passwordHash ?? null,
      person.createdAt ?? new Date().toISOString(),
    );
    const added = this.byId(id);
    if (!added) throw new Error(`the account ${id} was not stored`);
    return added;
  }

  change(id: string, { name, email, role, status }: Pick<Person, "name" | "email" | "role" | "status">): void {
    this.store.write(() => {
      if (this.byId(id)?.name !== name) this.rename(id, name);
      this.store.run(
        "UPDATE users SET name = ?, slug = ?, email = ?, role = ?, status = ? WHERE id = ?",
        name,
        handleOf(name),
        email,
        role,
        status,
        id,
      );
    });
  }

  /** Ends the account. What the person said and made stays with the others. */
  remove(id: string): void {
    this.store.write(() => {
      // Whoever wrote with them still has to tell these conversations apart.
      this.store.run(
        `UPDATE channels SET name = (SELECT name FROM users WHERE id = :id)
         WHERE type = 'dm' AND id IN (SELECT channel_id FROM members WHERE member_id = :id)`,
        { id },
      );
      this.store.run("DELETE FROM members WHERE member_id = ? AND member_type = 'user'", id);
      this.store.run("DELETE FROM users WHERE id = ?", id);
    });
  }

  /** Whom a token still stands for. */
  signedIn(token: UserClaims): Person | undefined {
    const person = this.byId(token.sub);
    const isGood = person?.passwords_before === token.passwords_before || person?.kept_sign_in === signInOf(token);
    return isGood && person?.status === "active" ? person : undefined;
  }

  /** Ends all sign-ins but the one that is kept: somebody else may have made them. */
  setPassword(id: string, hash: string, keptSignIn: string | null = null): void {
    this.store.run(
      `UPDATE users SET password_hash = ?, has_common_password = NULL, passwords_before = passwords_before + 1,
         kept_sign_in = ? WHERE id = ?`,
      hash,
      keptSignIn,
      id,
    );
  }

  noteCommonPassword(hash: string, isCommon: boolean): void {
    this.store.run("UPDATE users SET has_common_password = ? WHERE password_hash = ?", Number(isCommon), hash);
  }

  noteSignIn(id: string, bySlack: boolean): void {
    const now = new Date().toISOString();
    this.store.run("UPDATE users SET last_login_at = ? WHERE id = ?", now, id);
    if (bySlack)
      this.store.run("UPDATE users SET slack_linked_at = coalesce(slack_linked_at, ?) WHERE id = ?", now, id);
  }
}

/** An account as its owner sees it. */
export const accountOf = (person: Person) => ({
  id: person.id,
  name: person.name,
  email: person.email,
  role: person.role,
  has_password: person.password_hash !== null,
});
