import { bridge, safeLinkUrl } from "@core";
import type { ComponentProps, MouseEvent } from "react";
import { visibleText } from "./visible-text";

export type SafeLinkProps = ComponentProps<"a">;

/**
 * A link out of the program, whose address shows on hover. The host gets the words of the link too: it asks before it
 * opens an address, and warns when the words name another one.
 */
export function SafeLink({ href, children, title, onClick, ...rest }: SafeLinkProps) {
  const url = safeLinkUrl(href);
  // A path without a host names nothing outside, and inside of the program only `qor://` leads anywhere.
  if (!url || !URL.canParse(url)) return <span className="faint">{children}</span>;

  const open = (event: MouseEvent<HTMLAnchorElement>) => {
    onClick?.(event);
    const openExternalLink = bridge()?.openExternalLink;
    if (event.defaultPrevented || !/^https?:/i.test(url) || !openExternalLink) return;
    event.preventDefault();
    void openExternalLink(url, visibleText(children));
  };
  return (
    <a {...rest} title={title ?? url} href={url} target="_blank" rel="noopener noreferrer" onClick={open}>
      {children}
    </a>
  );
}
