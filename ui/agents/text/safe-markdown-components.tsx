import type { Components } from "react-markdown";
import { SafeImage } from "./safe-image";
import { SafeLink } from "./safe-link";

/** The rules for links and pictures, for Markdown that is drawn by other means than `ChannelMarkdown`. */
export const safeMarkdownComponents: Components = {
  a: ({ node: _, ...link }) => <SafeLink {...link} />,
  img: ({ node: _, ...image }) => <SafeImage {...image} />,
};
