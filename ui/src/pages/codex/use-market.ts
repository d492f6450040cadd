import { desktopApi } from "../../bridge/desktop";
import type { MarketSnapshot } from "../../bridge/records";
import { ownFirst } from "../../state/answer";
import { selected } from "../../state/clients";
import { realm } from "../../state/market/prices";
import { useAnswer } from "../../widgets/use-answer";

interface Known {
  client: string;
  /** The realm that was chosen when the prices were requested. */
  realm: string | null;
  region: string;
  market: MarketSnapshot;
}

/**
 * Prices of items on the player's own market. Empty until they are loaded; those of another market are not shown
 * meanwhile.
 */
export function useMarket(itemIds: readonly number[]) {
  const client = selected.value;
  const wanted = itemIds.map((itemId) => ({ itemId, name: "", category: null }));
  const ask = async (atOnce: boolean): Promise<Known | null> =>
    client && {
      client: client.id,
      realm: realm.value,
      region: await desktopApi.readMarketRegion(client),
      market: await desktopApi.readMarketSnapshot(client, realm.value, wanted, atOnce),
    };
  const answered = useAnswer(null, ownFirst(ask), [client?.id, realm.value, itemIds.join()]);
  const known = answered.value?.client === client?.id ? answered.value : null;
  return {
    market: known?.realm === realm.value ? known.market : null,
    realms: known?.market.realms ?? [],
    region: known?.region ?? "",
    isLoading: answered.loading.value,
  };
}
