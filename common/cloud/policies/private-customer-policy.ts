/** Whether the customer-service console may send a request. There is no console yet, so nobody may send any. */
export const validRequest = (_input: unknown): boolean => false
