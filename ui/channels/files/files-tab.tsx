import { Bones, EmptyState, ListStates, SearchField, Segmented, Select, ShownPart } from "@core";
import { Folder, SearchX } from "lucide-react";
import { useMemo, useState } from "react";
import type { ChannelMessage } from "../record";
import type { AskAbout } from "./ask-agent-button";
import { useChannelCollection } from "./channel-collection";
import {
  FILE_KIND_FILTERS,
  FILE_ORDERS,
  type FileKind,
  type FileOrder,
  filterChannelFiles,
  messagesWithFiles,
} from "./channel-files";
import { extractChannelLinks } from "./channel-links";
import { FileRow, LinkRow, MediaTile } from "./file-rows";
import "./files.css";

export interface FilesTabProps {
  slug: string;
  messages: readonly ChannelMessage[];
  onAsk?: AskAbout;
}

/** The files of a channel, and the links in the messages on screen. */
export function FilesTab({ slug, messages, onAsk }: FilesTabProps) {
  const loaded = useChannelCollection(slug, "files", messagesWithFiles(messages));
  const links = useMemo(() => extractChannelLinks(messages), [messages]);
  const [kind, setKind] = useState<FileKind>("all");
  const [query, setQuery] = useState("");
  const [order, setOrder] = useState<FileOrder>("newest");
  const all = loaded.value ?? [];
  const { media, files, links: shownLinks } = filterChannelFiles(all, links, kind, query, order);
  const isNothingFound = media.length + files.length + shownLinks.length === 0;

  return (
    <div className="scroll collection">
      <div className="collection-find">
        <SearchField
          label="Search files and links"
          placeholder="Search files and links"
          value={query}
          onChange={setQuery}
        />
        <Segmented quiet label="Filter by kind" options={FILE_KIND_FILTERS} value={kind} onChange={setKind} />
        <Select fit aria-label="Sort" options={FILE_ORDERS} value={order} onChange={setOrder} />
      </div>
      <ListStates
        loaded={loaded}
        isEmpty={isNothingFound}
        bones={<Bones label="Loading files..." />}
        empty={
          all.length + links.length === 0 ? (
            <EmptyState icon={Folder} title="No shared files" role="status">
              Files and links shared in this channel will appear here.
            </EmptyState>
          ) : (
            <EmptyState icon={SearchX} title="Nothing matches" role="status">
              Try another search or filter.
            </EmptyState>
          )
        }
      >
        {media.length > 0 && (
          <section>
            <h2 className="rule">Photos and videos</h2>
            <div className="media-grid">
              <ShownPart of={media}>{(file) => <MediaTile key={file.id} file={file} onAsk={onAsk} />}</ShownPart>
            </div>
          </section>
        )}
        <ShownPart of={files}>{(file) => <FileRow key={file.id} file={file} onAsk={onAsk} />}</ShownPart>
        <ShownPart of={shownLinks}>{(link) => <LinkRow key={link.url} link={link} onAsk={onAsk} />}</ShownPart>
      </ListStates>
    </div>
  );
}
