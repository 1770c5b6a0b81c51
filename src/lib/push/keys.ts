/** "true" once the soft prompt has had its answer: it never shows again. */
export const PROMPT_SETTLED_KEY = 'push_prompt_settled';
export const SUBSCRIBED_KEY = 'push_notification_subscribed';
export const DEVICE_ID_KEY = 'device_id';
