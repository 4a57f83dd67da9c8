import { Icon, LoadedImage } from "@core";
import { FileText, Link, type LucideIcon, Video } from "lucide-react";
import type { ReactNode } from "react";
import { SafeLink } from "../../agents";
import { attachmentUrl } from "../message-row/message-attachments";
import { type AskAbout, AskAgentButton, askItem } from "./ask-agent-button";
import type { ChannelFile } from "./channel-collection";
import { fileDisplayName, formatChannelFileSize, isPreviewableImage } from "./channel-files";
import type { ChannelLink } from "./channel-links";
import { formatShortDate } from "./engine-dates";

interface AboutFile {
  file: ChannelFile;
  onAsk: AskAbout | undefined;
}

/** A file in words, with its type and size. */
function fileItem(file: ChannelFile) {
  const facts = [file.file_type || "file", formatChannelFileSize(file.file_size)].filter(Boolean).join(", ");
  return askItem("file", `${fileDisplayName(file)} (${facts})`, file.uploader_name);
}

const FileLink = ({ file, className, children }: { file: ChannelFile; className?: string; children: ReactNode }) => (
  <a
    className={className}
    href={attachmentUrl(file.id)}
    target="_blank"
    rel="noopener noreferrer"
    aria-label={`Open ${fileDisplayName(file)}`}
  >
    {children}
  </a>
);

/** A picture or video among the others. */
export function MediaTile({ file, onAsk }: AboutFile) {
  const name = fileDisplayName(file);
  return (
    <div className="media-tile">
      <FileLink file={file}>
        {isPreviewableImage(file) ? (
          <LoadedImage src={attachmentUrl(file.id)} alt={name} loading="lazy" />
        ) : (
          <span className="media-sign">
            <Icon icon={Video} size="lg" />
          </span>
        )}
        <span className="cut">{name}</span>
      </FileLink>
      <AskAgentButton isSmall label={`Ask an agent about ${name}`} item={fileItem(file)} onAsk={onAsk} />
    </div>
  );
}

interface EntryProps {
  icon: LucideIcon;
  title: ReactNode;
  facts: readonly string[];
  children: ReactNode;
}

const Entry = ({ icon, title, facts, children }: EntryProps) => (
  <div className="item">
    <span className="mark">
      <Icon icon={icon} />
    </span>
    <div className="item-body">
      <div className="cut">{title}</div>
      <div className="meta cut">{facts.filter(Boolean).join(" · ")}</div>
    </div>
    <div className="collection-acts">{children}</div>
  </div>
);

export function FileRow({ file, onAsk }: AboutFile) {
  const name = fileDisplayName(file);
  return (
    <Entry
      icon={FileText}
      title={name}
      facts={[formatChannelFileSize(file.file_size), file.uploader_name, formatShortDate(file.created_at)]}
    >
      <FileLink file={file} className="btn quiet small">
        Open
      </FileLink>
      <AskAgentButton label={`Ask an agent about ${name}`} item={fileItem(file)} onAsk={onAsk} />
    </Entry>
  );
}

export const LinkRow = ({ link, onAsk }: { link: ChannelLink; onAsk: AskAbout | undefined }) => (
  <Entry
    icon={Link}
    title={<SafeLink href={link.url}>{link.label}</SafeLink>}
    facts={[link.host, link.authorName, formatShortDate(link.createdAt)]}
  >
    <AskAgentButton
      label={`Ask an agent about the link ${link.host}`}
      item={askItem("link", link.url, link.authorName)}
      onAsk={onAsk}
    />
  </Entry>
);
