/*
 * Shows a card for a link in a message, or nothing when there is no preview worth showing.
 * `Unfurled` takes the preview from the cache or waits for `loadPreview`, and `PreviewLink` draws
 * the result. Three values of `preview` steer this: undefined is not known yet, null is known to
 * have none, and an object is drawn.
 */
import { Clamp, Icon, LoadedImage } from "@core";
import { ExternalLink } from "lucide-react";
import { memo, useEffect, useState } from "react";
import { SafeLink } from "../../agents";
import { knownPreview, loadPreview, type UnfurlPreview } from "./unfurl-preview";
import "./unfurl.css";

export interface LinkUnfurlCardProps {
  url: string;
}

const hostOf = (url: string) => (URL.canParse(url) ? new URL(url).host : url);

function Picture({ src, alt, className }: { src: string | null; alt: string; className: string }) {
  const [isBroken, setBroken] = useState(false);
  if (!src || isBroken) return null;
  return (
    <LoadedImage
      className={className}
      src={src}
      alt={alt}
      loading="lazy"
      referrerPolicy="no-referrer"
      onError={() => setBroken(true)}
    />
  );
}

function PreviewLink({ url, preview }: { url: string; preview: UnfurlPreview }) {
  const { title, description, siteName, image, favicon } = preview;
  // A picture alone makes no card: without a title and a description there is nothing to read.
  if (!title && !description) return null;
  return (
    <SafeLink href={url} className="unfurl" title={url}>
      <Picture key={image} className="unfurl-image" src={image} alt={title} />
      <span className="unfurl-site">
        <Picture className="unfurl-icon" src={favicon} alt="" />
        <span className="cut">{siteName || hostOf(url)}</span>
        <Icon icon={ExternalLink} size="sm" />
      </span>
      {title && <Clamp className="unfurl-title">{title}</Clamp>}
      {description && <Clamp className="unfurl-text">{description}</Clamp>}
    </SafeLink>
  );
}

/** What is behind a link that somebody wrote. */
export const LinkUnfurlCard = memo(function LinkUnfurlCard({ url }: LinkUnfurlCardProps) {
  // The key gives each address a fresh `Unfurled`. Its state is read from the cache only on mount,
  // so without the key a changed `url` would go on showing the preview of the last one.
  return <Unfurled key={url} url={url} />;
});

function Unfurled({ url }: LinkUnfurlCardProps) {
  const [preview, setPreview] = useState(() => knownPreview(url));
  /** Thousands of places that pulse while they wait for their turn would hold up the window. */
  const [isAsked, setAsked] = useState(false);
  useEffect(() => {
    // A cached null counts as an answer too, so an address without a preview is not asked for
    // again.
    if (knownPreview(url) !== undefined) return;
    const leave = new AbortController();
    void loadPreview(url, leave.signal, () => setAsked(true)).then((loaded) => {
      if (!leave.signal.aborted) setPreview(loaded);
    });
    // A card that goes while it still waits for its turn is then never fetched, since the signal
    // is checked before the request is made.
    return () => leave.abort();
  }, [url]);

  if (preview === undefined) {
    if (!isAsked) return null;
    return (
      <div className="unfurl bones" aria-hidden="true">
        <span className="bone ui" style={{ "--w": "30%" }} />
        <span className="bone ui" style={{ "--w": "70%" }} />
      </div>
    );
  }
  return preview && <PreviewLink url={url} preview={preview} />;
}
