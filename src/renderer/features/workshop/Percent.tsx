import { Latin } from "#ui/components/Latin.tsx";

interface PercentProps {
  /** A fraction, exact to a millionth. */
  readonly rate: number;
  readonly className?: string;
}

export const Percent = ({ rate, className }: PercentProps) => (
  <Latin className={className}>{Number((rate * 100).toFixed(4))}%</Latin>
);
