import { type Records, recordsOf } from "../core/records";
import { wordsToType } from "../core/secrets";
import type { Store } from "../core/store";
import { Tickets } from "../core/tickets";

const codeSeconds = 15 * 60;

/** Whose messages in Telegram are posted under their own names. */
export class LinkedAccounts {
  /** By their people here. The id is the one at Telegram. */
  private readonly all: Records<{ id: string; user_id: string }>;
  private readonly codes = new Tickets<{ userId: string; botId: string }>(codeSeconds, () => wordsToType(3));

  constructor(store: Store) {
    this.all = recordsOf(store, "telegram_account");
  }

  /** Whoever sends this to the bot is taken for the person. */
  code(userId: string, botId: string): { code: string; expiresAt: string } {
    const expiresAt = new Date(Date.now() + codeSeconds * 1000).toISOString();
    return { code: this.codes.issue({ userId, botId }), expiresAt };
  }

  /** Gives the person to whom the account belongs from now on; null when the code is wrong or has run out. */
  link(code: string, botId: string, accountId: string): string | null {
    const key = code.toLowerCase();
    if (this.codes.look(key)?.botId !== botId) return null;
    const userId = this.codes.use(key)?.userId ?? "";
    this.all.clear(userId);
    this.all.put(userId, { id: accountId, user_id: userId });
    return userId;
  }

  userOf = (accountId: string): string | undefined => this.all.get(accountId)?.user_id;

  accountOf = (userId: string): string | undefined => this.all.list(userId)[0]?.id;
}
