/*
 * Adds an inbound webhook to the frost channel, along with its two deliveries: one refused with
 * status 400, and one accepted a day later. Without the channel nothing is written.
 */
import { newId } from "../core/ids";
import type { Engine } from "../engine";
import { momentOf } from "./moments";

/** Where the forecasts of the sample came in. */
export function fillConnectors({ channels, connectors }: Engine, now: number): void {
  const channel = channels.bySlug("frost-alerts");
  if (!channel) return;
  const id = newId("cnr");
  // Shared by the connector and its successful delivery, so that the last use and the newest
  // delivery agree. The two counts likewise match the deliveries below.
  const last_used_at = momentOf("5d 16:30", now);
  connectors.all.put(channel.id, {
    ...{ id, channel_id: channel.id, name: "Forecast", enabled: true, token_hash: null, secret: null, last_used_at },
    config: { type: "inbound_webhook", authorName: "Forecast", triggerAgents: [], filterEvents: ["forecast.frost"] },
    success_count: 1,
    error_count: 1,
  });
  const delivery = { direction: "inbound", method: "POST" } as const;
  connectors.deliveries.put(id, {
    ...{ ...delivery, id: newId("dlv"), status: "failed", status_code: 400, created_at: momentOf("6d 16:30", now) },
    error: "The request is not valid JSON.",
  });
  connectors.deliveries.put(id, {
    ...{
      ...delivery,
      id: newId("dlv"),
      status: "success",
      status_code: 200,
      duration_ms: 12,
      created_at: last_used_at,
    },
  });
}
