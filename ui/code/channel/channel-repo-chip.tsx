import { StateLabel } from "@core";
import { GitBranch } from "lucide-react";
import type { ChannelCodeChipProps } from "../../channels";
import { RepoChip } from "../folder/repo-chip";
import { useCodeRoot } from "../folder/use-code-root";
import { repoShortLabel, useChannelWorkspace } from "./channel-workspace";

/** The folder that the user has bound to a channel; without one, the repository that the channel works on. */
export function ChannelRepoChip({ channelId, slug, always }: ChannelCodeChipProps) {
  const root = useCodeRoot(channelId, true);
  const { state } = useChannelWorkspace(slug);
  if (always || root.state.kind === "ready" || root.state.kind === "error") return <RepoChip root={root} />;
  if (state.kind !== "ready" || !state.workspace) return null;
  const { repoUrl } = state.workspace;
  return (
    <StateLabel icon={GitBranch} title={`Channel repository: ${repoUrl}`}>
      <span className="cut">{repoShortLabel(repoUrl)}</span>
    </StateLabel>
  );
}
