import Check from "lucide-react/icons/check";
import { formatNumber } from "#shared/utils/numbers.ts";
import { useReplication } from "#ui/boot/replication.ts";
import { Fact } from "#ui/components/Fact.tsx";
import { Latin } from "#ui/components/Latin.tsx";
import { usePairAgainReason } from "#ui/features/pairing/usePairAgainReason.ts";
import { useDiskFull } from "#ui/hooks/useDiskFull.ts";
import { useIsCompared } from "#ui/hooks/useIsCompared.ts";
import { usePendingWrites } from "#ui/hooks/usePendingWrites.ts";
import { useStrings } from "#ui/strings/language.tsx";

const CONNECTION_WORDS = { online: "syncOnline", connecting: "syncConnecting", offline: "syncOffline" } as const;

/** On a full disk nothing that arrives can be stored, whatever the connection. */
export function useConnectionWord(): string {
  const t = useStrings();
  const { state } = useReplication().connection;
  return useDiskFull() ? t.syncDiskFull : t[CONNECTION_WORDS[state]];
}

/** The connection, what waits to be sent and what was refused. `explains` adds what is wrong with the connection. */
export function SyncFacts({ explains = false }: { readonly explains?: boolean }) {
  const t = useStrings();
  const word = useConnectionWord();
  const isDiskFull = useDiskFull();
  const pairAgainReason = usePairAgainReason();
  const trouble = isDiskFull ? "errorDiskFull" : pairAgainReason;
  const { waiting, refused } = usePendingWrites();
  const isCompared = useIsCompared();
  return (
    <>
      <Fact
        label={t.syncConnectionCard}
        value={
          word === t.syncOnline ? (
            <span className="flex items-center gap-near text-success">
              <Check className="size-5" />
              {word}
            </span>
          ) : (
            word
          )
        }
        tone={trouble && "destructive"}
        note={explains && trouble && t[trouble]}
      />
      <Fact
        label={t.syncWaitingCard}
        // The unsent work of a restored backup is queued by the first pull.
        value={waiting.length > 0 || isCompared ? <Latin>{formatNumber(waiting.length)}</Latin> : "—"}
      />
      <Fact
        label={t.syncRefusedCard}
        value={<Latin>{formatNumber(refused.length)}</Latin>}
        tone={refused.length > 0 ? "destructive" : undefined}
        note={refused.length > 0 && t.syncRefusedWritesHint}
      />
    </>
  );
}
