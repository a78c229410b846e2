import { useEffect, useEffectEvent, useLayoutEffect, useState } from "react";
import { MAX_TAPPE_NAME_LENGTH } from "#shared/constants/patterns.ts";
import { Input } from "#ui/components/Input.tsx";
import { useStrings } from "#ui/strings/language.tsx";

const NAME_PUSH_MS = 150;

interface NameFieldProps {
  readonly initialName: string;
  readonly disabled: boolean;
  /** Called only once something was typed, and perhaps twice with the same text. */
  readonly onCommit: (name: string) => void;
}

/** Keeps its own text, so that a key renders nothing else. */
export function NameField({ initialName, disabled, onCommit }: NameFieldProps) {
  const t = useStrings();
  const [typed, setTyped] = useState<string>();
  const commit = () => {
    if (typed !== undefined) onCommit(typed);
  };
  const commitLatest = useEffectEvent(commit);
  useEffect(() => {
    if (typed === undefined) return undefined;
    const timer = setTimeout(() => commitLatest(), NAME_PUSH_MS);
    return () => clearTimeout(timer);
  }, [typed]);
  // A layout effect, so that the text arrives before the editor's last save starts.
  useLayoutEffect(() => (disabled ? undefined : () => commitLatest()), [disabled]);
  return (
    <Input
      className="w-72 font-label"
      aria-label={t.tdNameLabel}
      value={typed ?? initialName}
      maxLength={MAX_TAPPE_NAME_LENGTH}
      autoComplete="off"
      disabled={disabled}
      onChange={(event) => setTyped(event.currentTarget.value)}
      onBlur={commit}
    />
  );
}
