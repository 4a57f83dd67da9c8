import { bridge, LinkButton } from "@core";
import { Fragment } from "react";

const ADDRESS = /(https?:\/\/[^\s<>"']+[^\s<>"'.,;:!?)\]])/gi;

/** The words of a letter as they came. The host asks before it opens an address in them. */
export const MailText = ({ text }: { text: string }) => (
  <p className="mail-text">
    {text.split(ADDRESS).map((part, at) =>
      at % 2 === 1 ? (
        <LinkButton key={at} onClick={() => void bridge()?.openExternalLink?.(part, part)}>
          {part}
        </LinkButton>
      ) : (
        <Fragment key={at}>{part}</Fragment>
      ),
    )}
  </p>
);
