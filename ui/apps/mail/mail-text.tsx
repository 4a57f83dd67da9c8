import { LONG_TEXT, TextParts } from "@core";
import { Fragment } from "react";
import { SafeLink } from "../../agents";

const ADDRESS = /(https?:\/\/[^\s<>"']+[^\s<>"'.,;:!?)\]])/gi;

const withLinks = (words: string) =>
  words.split(ADDRESS).map((part, at) =>
    at % 2 === 1 ? (
      <SafeLink key={at} href={part}>
        {part}
      </SafeLink>
    ) : (
      <Fragment key={at}>{part}</Fragment>
    ),
  );

/** The words of a letter as they came. The host asks before it opens an address in them. */
export const MailText = ({ text }: { text: string }) => (
  <p className="mail-text">
    {text.length > LONG_TEXT ? <TextParts text={text}>{withLinks}</TextParts> : withLinks(text)}
  </p>
);
