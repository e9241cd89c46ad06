/*
 * Tests the webhook form's rules as pure functions: which platforms an event allows, what a change
 * of platform resets, what is read from a stored webhook and sent back, and when the form is
 * ready. The cases spread one choice over another, in the order a user would make them, so later
 * values replace earlier ones.
 */
import { describe, expect, it } from 'vitest'
import {
  blankWebhook,
  blankWorkEc,
  blankXiaoShouYi,
  isWebhookReady,
  isWorkEcComplete,
  isXiaoShouYiComplete,
  platformsFor,
  webhookBodyOf,
  webhookFormOf,
  withEvent,
  withPlatform,
} from './form.ts'
import type { Webhook } from './records.ts'

describe('a webhook’s form', () => {
  it('offers each event the platforms that can be told of it', () => {
    // Eight is every platform in the table: all of them list the lead event.
    expect(platformsFor('client_become_resource')?.choice).toHaveLength(8)
    expect(platformsFor('update_client_attr')?.choice).toEqual([
      'FeiShu',
      'Lark',
      'DingDing',
      'WeCom',
      'WorkEC',
      'Custom',
    ])
    expect(platformsFor('channel_push_auth_event')?.choice).toEqual(['WxPush', 'Custom'])
    expect(platformsFor('client_send_msg')).toEqual({ choice: ['Custom'], fixed: true })
    // Null rather than a list with one member: events with the "event_type_" prefix allow just a
    // custom URL.
    expect(platformsFor('event_type_common_end_chat_session')).toBeNull()
  })

  it('is off with a platform that isn’t connected yet, not with the next one, which needs an address', () => {
    const start = { ...blankWebhook(), ...withEvent('client_become_resource'), name: '通知', url: 'https://a.example' }
    expect(isWebhookReady(start)).toBe(true)
    // withPlatform also empties the URL, so the address typed for Custom isn't carried over.
    const sales = { ...start, ...withPlatform('XiaoShouYi') }
    expect(webhookBodyOf(sales)).toMatchObject({ enabled: false, url: '' })
    // Built from the form, not from the body that was sent. The form's enabled is still true,
    // which is why the webhook is on again with FeiShu.
    const next = { ...sales, ...withPlatform('FeiShu') }
    expect(webhookBodyOf(next)).toMatchObject({ enabled: true, url: '', xiao_shou_yi: null })
    // FeiShu has no part of its own, so the empty URL alone makes it not ready.
    expect(isWebhookReady(next)).toBe(false)
  })

  it('sends back nothing that the cloud keeps beside it', () => {
    // The id, version, update time and integration status must all disappear; members that are
    // absent from data get the blank defaults.
    const stored = { id: 'a', name: '通知', version: 2, updated_at: 0, data: { url: 'x', integration_status: 'ok' } }
    const form = webhookFormOf(stored as Webhook)
    expect(form).toEqual({ ...blankWebhook(), name: '通知', url: 'x' })
  })

  it('is ready once the CRM has all that it asks for', () => {
    const ec = { ...blankWorkEc(), corp_id: '123', token: 't', system_config: { opt_user_id: 1 } }
    expect(isWorkEcComplete(ec)).toBe(true)
    // A corp_id may not start with zero.
    expect(isWorkEcComplete({ ...ec, corp_id: '0123' })).toBe(false)
    expect(isWorkEcComplete({ ...ec, send_type: 'import_clue' })).toBe(false)
    // With this auth type the token no longer counts, and app_secret is still empty.
    expect(isWorkEcComplete({ ...ec, auth_type: 'app_id_and_app_secret', app_id: 'a' })).toBe(false)

    const blank = blankXiaoShouYi()
    // Gives the two source rows the ids "0" and "1". They are texts, so "0" counts as filled.
    const named = blank.xiao_shou_yi_attr_config.map((row, at) => ({ ...row, field_name: 'f', field_id: `${at}` }))
    const sales = {
      client_id: 'a',
      client_secret: 'b',
      username: 'c',
      password: 'd',
      security_token: 'e',
      uri: 'f',
      default_config: { entityType: 7, enable_activity_record: false },
      xiao_shou_yi_attr_config: named,
    }
    expect(isXiaoShouYiComplete(sales)).toBe(true)
    // The blank rows have a value_key but no field name, which is enough to fail.
    expect(isXiaoShouYiComplete({ ...sales, xiao_shou_yi_attr_config: blank.xiao_shou_yi_attr_config })).toBe(false)
    // belongId is left out, and an activity record requires it.
    const withRecord = { entityType: 7, enable_activity_record: true, type: 't' }
    expect(isXiaoShouYiComplete({ ...sales, default_config: withRecord })).toBe(false)
  })
})
