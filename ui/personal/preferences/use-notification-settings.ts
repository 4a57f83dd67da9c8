import { bridge } from "@core";
import type { ChannelListEntry, DndSchedule, NotifPrefRow } from "@shared/bridge";
import { useCallback, useEffect, useState } from "react";
import { DEFAULT_DND_SCHEDULE } from "./dnd-schedule";

export interface NotificationSettings {
  enabled: boolean;
  schedule: DndSchedule;
  channels: readonly ChannelListEntry[];
  /** Only of channels for which something was ever chosen. */
  rows: readonly NotifPrefRow[];
}

export type ChannelFlag = "muted" | "mention_only";

const DEFAULTS: NotificationSettings = { enabled: true, schedule: DEFAULT_DND_SCHEDULE, channels: [], rows: [] };

/** The rows with one flag of a channel set; a channel without a row gets one. */
function withChannelFlag(
  rows: readonly NotifPrefRow[],
  { slug, name }: Pick<ChannelListEntry, "slug" | "name">,
  flag: ChannelFlag,
  on: boolean,
): NotifPrefRow[] {
  const known = rows.find((row) => row.channel_slug === slug);
  const row = known ?? { channel_slug: slug, channel_name: name, muted: 0, mention_only: 0, updated_at: 0 };
  const changed = { ...row, [flag]: on ? 1 : 0 };
  return known ? rows.map((other) => (other === known ? changed : other)) : [...rows, changed];
}

/** Asks the host for everything at once; a part that it cannot tell stays as it is. */
function readSettings(keep: (part: Partial<NotificationSettings>) => void): void {
  const host = bridge();
  const read = async <T>(ask: (() => Promise<T>) | undefined, take: (answer: T) => void) => {
    try {
      if (ask) take(await ask());
    } catch {
      // see above
    }
  };
  void read(host?.getNotificationsEnabled, (enabled) => typeof enabled === "boolean" && keep({ enabled }));
  void read(host?.getDndSchedule, (schedule) => schedule && keep({ schedule }));
  void read(host?.getChannels, (channels) => Array.isArray(channels) && keep({ channels }));
  void read(host?.getNotifPrefs, (rows) => Array.isArray(rows) && keep({ rows }));
}

/**
 * What this computer notifies about. A choice shows at once; when the host cannot store it, what is stored shows again.
 * A page without a host keeps its choices to itself.
 */
export function useNotificationSettings() {
  const [settings, setSettings] = useState(DEFAULTS);
  const [failed, setFailed] = useState(false);

  const load = useCallback(() => readSettings((part) => setSettings((current) => ({ ...current, ...part }))), []);
  useEffect(load, [load]);

  async function change<K extends "enabled" | "schedule" | "rows">(
    key: K,
    value: NotificationSettings[K],
    stored: Promise<{ ok: boolean }> | undefined,
  ) {
    const before = settings[key];
    const show = (shown: NotificationSettings[K]) => setSettings((current) => ({ ...current, [key]: shown }));
    setFailed(false);
    show(value);
    const answer = await stored?.catch(() => ({ ok: false }));
    if (answer?.ok !== false) return;
    show(before);
    setFailed(true);
    load();
  }

  return {
    settings,
    failed,
    setEnabled: (enabled: boolean) => change("enabled", enabled, bridge()?.setNotificationsEnabled?.(enabled)),
    setSchedule(part: Partial<DndSchedule>) {
      const schedule = { ...settings.schedule, ...part };
      return change("schedule", schedule, bridge()?.setDndSchedule?.(schedule));
    },
    setChannelFlag(channel: ChannelListEntry, flag: ChannelFlag, on: boolean) {
      const host = bridge();
      const store = flag === "muted" ? host?.setChannelMuted : host?.setChannelMentionOnly;
      return change("rows", withChannelFlag(settings.rows, channel, flag, on), store?.(channel.slug, on));
    },
  };
}
