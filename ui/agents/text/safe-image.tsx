import { Button, cutText, LoadedImage } from "@core";
import { type ComponentProps, type MouseEvent, useState } from "react";
import { imageAddress, imageLoadPolicy } from "./link-policy";
import "./safe-image.css";

export type SafeImageProps = ComponentProps<"img">;

/** It stands in the text where the picture doesn't load. */
const LONGEST_ALT = 500;

const hostOf = (address: string): string => (URL.canParse(address) && new URL(address).host) || "unknown host";

/** A picture from a message. One from elsewhere loads only when the user asks for it. */
export function SafeImage({ src, alt: written, ...rest }: SafeImageProps) {
  const alt = written && cutText(written, LONGEST_ALT);
  const [wanted, setWanted] = useState<unknown>(null);
  const [broken, setBroken] = useState<unknown>(null);
  const address = imageAddress(src);
  const load = imageLoadPolicy(src);

  if (!address || load === "block" || broken === address) return alt ? <em className="faint">{alt}</em> : null;
  if (load === "direct" || wanted === address) {
    return (
      <LoadedImage
        {...rest}
        src={address}
        alt={alt ?? ""}
        loading="lazy"
        referrerPolicy="no-referrer"
        onError={() => setBroken(address)}
      />
    );
  }
  const show = (event: MouseEvent) => {
    // The picture may stand in a link, which this press is not meant for.
    event.preventDefault();
    event.stopPropagation();
    setWanted(address);
  };
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset may not stand in a line of text
    <span
      className="remote-image"
      role="group"
      aria-label="Remote image not loaded"
      data-testid="remote-image-placeholder"
    >
      <span className="grow">
        Remote image from {hostOf(address)}
        {alt && ` - ${alt}`}
      </span>
      <Button small onClick={show}>
        Load image
      </Button>
    </span>
  );
}
