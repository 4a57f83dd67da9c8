import { invalidate, LOCAL_DATE, TabPanel, Tabs, timeText, useKeptFocus, useLoaded } from "@core";
import { useEffect, useId, useState } from "react";
import { HOOK_LOGS } from "../../hooks/channel-hooks";
import type { ChannelMember } from "../../record";
import { useChanges } from "../frame";
import { configDraft } from "./config-draft";
import { ConfigFilePane } from "./config-file-pane";
import { CHANNEL_CONFIG_FILES, type ChannelConfigFile, type ConfigTab, loadConfigFile } from "./config-files";
import { ChannelScheduledTasks } from "./scheduled/channel-scheduled-tasks";
import "./config.css";

export interface ChannelConfigEditorProps {
  channelSlug: string;
  members: readonly ChannelMember[];
  canEdit?: boolean;
  /** Told whether something would be lost if the editor went now. Without it, the text waits until its user is back. */
  onUnsaved?: (isUnsaved: boolean) => void;
  /** Rises with each change of the files, the hooks and the scheduled tasks. */
  changes?: number;
}

function descriptionOf(tab: ConfigTab, { version, updated_at }: Partial<ChannelConfigFile> = {}): string {
  const about = CHANNEL_CONFIG_FILES.find(({ value }) => value === tab)?.about ?? "";
  const date = timeText(LOCAL_DATE, updated_at);
  return `${about}${version ? ` — v${version}` : ""}${date && ` · ${date}`}`;
}

/** What a channel tells its agents, how it behaves, what its events set off, and what runs in it by itself. */
export function ChannelConfigEditor(props: ChannelConfigEditorProps) {
  const { channelSlug: slug, members, canEdit = true, onUnsaved, changes = 0 } = props;
  const [tab, setTab] = useState<ConfigTab>("CLAUDE.md");
  const place = tab === "scheduled" ? null : { slug, file: tab };
  const loaded = useLoaded(place, loadConfigFile);
  useChanges(changes, () => void loaded.reload({ quiet: true }));
  const id = useId();
  const editor = useKeptFocus<HTMLDivElement>();
  const choose = (next: ConfigTab) => {
    if (next === tab) return;
    if (place && canEdit) configDraft(place).keep(null);
    setTab(next);
  };
  useEffect(() => () => invalidate(HOOK_LOGS), []);
  return (
    <div ref={editor} className="config">
      <header className="config-tabs">
        <Tabs id={id} label="Configuration" tabs={CHANNEL_CONFIG_FILES} value={tab} onChange={choose} />
        <span className="meta cut">{descriptionOf(tab, loaded.value)}</span>
      </header>
      <TabPanel id={id} value={tab} className="config-panel">
        {place ? (
          <ConfigFilePane
            key={`${slug}/${tab}/${canEdit}`}
            place={place}
            loaded={loaded}
            canEdit={canEdit}
            isSettled={members.length > 0}
            onUnsaved={onUnsaved}
            changes={changes}
          />
        ) : (
          <ChannelScheduledTasks key={slug} channelSlug={slug} members={members} changes={changes} />
        )}
      </TabPanel>
    </div>
  );
}
