import { ClassicComposer } from "./classic-composer";
import type { MessageComposerProps } from "./composer-props";
import { NewComposer } from "./new-composer";
import { useComposer } from "./use-composer";

/** The box in which a message is written. Another draft is another composer: nothing of the one before stays. */
export const MessageComposer = (props: MessageComposerProps) => <OpenComposer key={props.draftKey} {...props} />;

function OpenComposer(props: MessageComposerProps) {
  const composer = useComposer(props);
  return props.skin === "new" ? <NewComposer composer={composer} /> : <ClassicComposer composer={composer} />;
}
